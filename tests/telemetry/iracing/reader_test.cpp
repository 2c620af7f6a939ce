/*
 * Drives the iRacing reader with a simulated game and with a shared memory block whose header is
 * filled in by hand. With LockStep a test connects, and each step then moves simulated time on and
 * yields a frame or an error. Replacing moment_at changes what the game shows, and clearing
 * is_publishing freezes it. The header test publishes from a thread in real time instead, while
 * the reader connects.
 */
#include "base/log.h"
#include "simulator/published_block.h"
#include "telemetry/iracing/block.h"
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

using namespace telemetry;
using Kind = TelemetryError::Kind;

namespace {

// A pause of 9.9 s still yields a frame, and 0.2 s more passes the limit and gives
// ConnectionStale. The last step shows that the error does not end the connection: publishing
// again is enough, without another connect.
TEST(IracingReader, leaves_a_game_that_stands_still_after_ten_seconds) {
    LockStep game("iracing", {.cars = 3, .laps = 1});
    ASSERT_TRUE(game.connect());
    ASSERT_TRUE(game.step());
    game.is_publishing = false;
    EXPECT_TRUE(game.step());
    EXPECT_TRUE(game.step(9.9));
    EXPECT_EQ(game.step(0.2).error().kind, Kind::ConnectionStale);
    game.is_publishing = true;
    EXPECT_TRUE(game.step());
}

TEST(IracingReader, begins_a_session_with_its_own_order) {
    LockStep game("iracing", {.cars = 4, .laps = 1});
    ASSERT_TRUE(game.connect());
    const std::int32_t before = game.after(0.5).opponents.player_position;
    game.moment_at = [&](double at) {
        simulator::Moment moment = game.drive.at(at);
        // Time falls back to 0 as in a new session. With four cars, 5 - position turns the order
        // round, 1 to 4 and 2 to 3. No place maps to itself, so an order kept from the old session
        // would fail the check.
        moment.time = 0;
        for (simulator::CarState& car : moment.cars) car.position = 5 - car.position;
        return moment;
    };
    EXPECT_EQ(game.step(0.02)->opponents.player_position, 5 - before);
}

TEST(IracingReader, works_out_how_fast_the_others_drive) {
    constexpr std::size_t breaks_down = 1;
    LockStep game("iracing", {.cars = 4, .laps = 1});
    game.moment_at = [&](double at) {
        simulator::Moment moment = game.drive.at(at);
        // Car 1 follows the drive up to 40 s and is then held at that spot, while the others go
        // on.
        moment.cars[breaks_down] = game.drive.at(std::min(at, 40.0)).cars[breaks_down];
        return moment;
    };
    ASSERT_TRUE(game.connect());
    while (game.time < 60) {
        const auto frame = game.step();
        ASSERT_TRUE(frame);
        if (game.time < 20) continue;
        const simulator::Moment now = game.drive.at(game.time - 0.3);  // it takes half a second to measure
        for (const OpponentData& car : frame->opponents.opponents) {
            const auto index = static_cast<std::size_t>(car.id);
            const bool stands = index == breaks_down && game.time > 41;
            // Around the stop, from 39 to 41 s, a measurement can span both driving and standing,
            // so neither expectation holds for this car.
            if (index == breaks_down && !stands && game.time > 39) continue;
            ASSERT_NEAR(car.speed.value(), stands ? 0 : now.cars[index].speed * 3.6, 60) << game.time;
        }
    }
}

TEST(IracingReader, says_now_and_then_that_a_block_stands_still) {
    LockStep game("iracing", {.cars = 2, .laps = 1});
    game.go_on(0);
    const LogCapture log;
    // Returns the total since the log began, not the lines of this call: 3 and then 4 means one
    // new line after the minute. The text ends at "count=" so that lines with different counts are
    // tallied together.
    const auto lines_after = [&](int attempts) {
        for (int i = 0; i < attempts; ++i)
            EXPECT_EQ(create_telemetry_reader(game.kind, game.options, game.clock).error().kind,
                      Kind::GameNotRunning);
        return log.count("[IRACING] Shared memory is stale (tick=1, buf_idx=1, connected=true, count=");
    };
    EXPECT_EQ(lines_after(5), 3U);
    game.clock.advance(std::chrono::seconds(60));
    EXPECT_EQ(lines_after(2), 4U);
}

// Whatever stands in the header, nothing outside the block is read.
TEST(IracingReader, survives_anything_in_the_header) {
    const std::string folder = (std::filesystem::temp_directory_path() / "wild").string();
    simulator::PublishedBlock block(folder, "IRSDKMemMapFileName", iracing::smallest_block);
    const ReaderOptions options{.shared_memory_folder = folder};
    const ManualClock clock;
    namespace h = iracing::header;
    // Answers "frame" or the text of the error, so one string shows how far an attempt came.
    const auto connect_with = [&](std::int32_t variables, std::int32_t variables_at, std::int32_t rows,
                                  std::int32_t row_length, std::int32_t row_at, std::int32_t text_at) {
        std::atomic<std::int32_t> tick = 0;
        const auto publish = [&] {
            block.set(h::status, 1);
            block.set(h::variables, variables);
            block.set(h::variables_offset, variables_at);
            block.set(h::rows, rows);
            block.set(h::row_length, row_length);
            block.set(h::text_offset, text_at);
            block.set(h::text_length, 5000);
            block.row(h::row_places, 0).set(h::row_tick, ++tick);
            block.row(h::row_places, 0).set(h::row_offset, row_at);
            block.publish();
        };
        publish();
        // The rising tick makes the game look alive. Being declared after tick and publish, the
        // thread is destroyed first, and std::jthread stops and joins in its destructor, so it
        // cannot touch them once they are gone.
        const std::jthread game([&](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
                publish();
            }
        });
        auto connected = create_telemetry_reader(names::GameKind::IRacing, options, clock);
        if (!connected) return connected.error().text();
        auto frame = connected->reader->read_frame();
        return frame ? "frame" : frame.error().text();
    };
    const std::string refused = "Game not running";
    EXPECT_EQ(connect_with(10, 4096, 1, 1000, 50'000, 60'000), "frame");
    EXPECT_EQ(connect_with(10, 4096, 1, 1000, 50'000, 100'000), "frame");  // without its text
    // From here on each call changes one value of the first, accepted call, so a refusal can be
    // put down to that value.
    EXPECT_EQ(connect_with(10, 4096, 0, 1000, 50'000, 60'000), refused);
    EXPECT_EQ(connect_with(10, 4096, 5, 1000, 50'000, 60'000), refused);
    EXPECT_EQ(connect_with(10, 4096, 1, -1, 50'000, 60'000), refused);
    EXPECT_EQ(connect_with(10, 4096, 1, 1000, -4, 60'000), refused);
    EXPECT_EQ(connect_with(10, 4096, 1, 1000, 102'000, 60'000), refused);
    EXPECT_EQ(connect_with(10'000, 4096, 1, 1000, 50'000, 60'000), refused);
    EXPECT_EQ(connect_with(-1, 4096, 1, 1000, 50'000, 60'000), refused);
    EXPECT_EQ(connect_with(0, 4096, 1, 1000, 50'000, 60'000), refused);
}

}
