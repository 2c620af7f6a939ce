/*
 * Drives simulated races through the shared memory blocks and compares the reader's frames with
 * what the simulation knows to be true. A test connects the game, steps it forward in time and
 * looks at the frame or error that each step returns. To bend the data, it sets a retouch
 * function, which is applied again on later steps, so the change lasts while the drive goes on.
 * The tests cover timing, positions, the choice of the followed car, and the errors for old, torn
 * or empty blocks.
 */
#include "telemetry/lmu/reader.h"

#include "base/log.h"
#include "base/record/json.h"
#include "simulator/circuit.h"
#include "stand_in_game.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <set>

using namespace telemetry;
using namespace telemetry::lmu;
using Kind = TelemetryError::Kind;
using simulator::Happening, simulator::LmuBlocks;

namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

TEST(LmuReader, sees_every_lap_and_sector_of_a_practice) {
    LogCapture log;
    LmuGame game({.kind = simulator::Kind::practice, .cars = 6, .laps = 2});
    ASSERT_TRUE(game.connect());
    EXPECT_TRUE(log.has("(live: true)"));
    EXPECT_TRUE(log.has("Connected to Le Mans Ultimate (with spectator mode support)"));

    // A time stays in the frames until the next one replaces it, so sets keep each value once
    // however many frames repeat it.
    std::set<std::int32_t> lap_times, sector_times;
    std::vector<std::int32_t> sectors;
    while (game.time < game.drive.end()) {
        const TelemetryData frame = game.step(0.2).value();
        lap_times.insert(frame.last_lap_time_ms);
        sector_times.insert(frame.last_sector_time);
        if (sectors.empty() || sectors.back() != frame.sector_index) sectors.push_back(frame.sector_index);
    }
    const auto has = [](const std::set<std::int32_t>& times, std::int32_t time) {
        // One millisecond of slack absorbs the rounding of times to whole milliseconds.
        return std::ranges::any_of(times, [&](auto each) { return std::abs(each - time) <= 1; });
    };
    const int player = game.drive.at(0).player;
    for (const Happening& happening : game.drive.happenings()) {
        // Other cars are skipped, as are happenings without a time; a timed one that is not a lap
        // is looked up among the sector times.
        if (happening.car != player || !happening.time_ms) continue;
        const bool is_lap = happening.what == Happening::What::lap;
        EXPECT_TRUE(has(is_lap ? lap_times : sector_times, *happening.time_ms)) << to_json(happening);
    }
    // The car starts in the last sector, before the line. Two full laps of 0, 1, 2 follow, and the
    // closing 0 comes from crossing the line at the end.
    EXPECT_EQ(sectors, (std::vector<std::int32_t>{2, 0, 1, 2, 0, 1, 2, 0}));
}

TEST(LmuReader, knows_when_a_team_mate_drives) {
    LmuGame game({.kind = simulator::Kind::race, .cars = 2, .laps = 2});
    ASSERT_TRUE(game.connect());
    EXPECT_EQ(game.after(60).game_session_status, GameSessionStatus::Active);
    // Only the control value changes, and the car is still marked as the player's. The status
    // therefore turns inactive while the finish is still reported.
    game.blocks.retouch = [&] { game.blocks.scoring.row(scoring::cars, 1).set(scoring::control, 2); };
    EXPECT_EQ(game.after(1).game_session_status, GameSessionStatus::MenuOrInactive);
    EXPECT_TRUE(game.after(game.drive.end() - game.time).signs.has_finished)
        << "the car's result is his, too";
}

// Laps are timed at one line and the distance begins anew at another, five times a second.
TEST(LmuReader, knows_at_every_moment_where_the_cars_are) {
    constexpr double between_lines = 100;
    LmuGame game({.kind = simulator::Kind::race, .cars = 3, .laps = 2});
    game.blocks.distance_line = between_lines;
    ASSERT_TRUE(game.connect());
    const auto laps = [](std::int32_t lap, float fraction) { return static_cast<float>(lap) + fraction; };
    // Steps of 0.033 s fall several times between two updates of the standings, so the frames in
    // between must be carried forward.
    while (game.time < game.drive.end()) {
        const TelemetryData frame = game.step(0.033).value();
        const simulator::Moment truth = game.drive.at(game.time);
        const simulator::CarState& own = truth.cars[static_cast<std::size_t>(truth.player)];
        const double metres = own.metres - between_lines;
        // The remainder folds the difference around the lap. On a lap of 7000 m, 6999 against 1
        // would differ by 6998, which becomes -2 and passes.
        ASSERT_NEAR(std::remainder(frame.distance - metres, simulator::spa().length()), 0, 2) << game.time;
        for (const OpponentData& other : frame.opponents.opponents) {
            // Lap and fraction must turn over together. Lap 2 at 0.01 is 0.02 ahead of lap 1 at
            // 0.99, but with a late lap count it would seem 0.98 behind and break the limit.
            const float apart = laps(other.lap_number, other.lap_distance)
                                - laps(*frame.opponents.player_lap, *frame.normalized_position);
            ASSERT_LT(std::fabs(apart), 0.2) << game.time;
        }
    }
}

TEST(LmuReader, finds_no_game_an_old_one_and_a_closed_one) {
    LogCapture log;
    const ManualClock clock;
    const auto reader = lmu::make_reader({.shared_memory_folder = "/nowhere"}, clock);
    EXPECT_EQ(reader->connect().error().kind, Kind::SharedMemoryNotFound);
    EXPECT_EQ(reader->read_frame().error().kind, Kind::GameNotRunning);

    LmuGame game({.cars = 2, .laps = 1});
    // Writes the blocks once, so that connecting finds memory that exists but no longer changes.
    game.go_on(0.1);
    game.is_publishing = false;
    EXPECT_EQ(game.connect().error().kind, Kind::GameNotRunning);
    EXPECT_TRUE(log.has("Shared memory found but game not running (stale data from previous session)"));

    game.is_publishing = true;
    ASSERT_TRUE(game.connect());
    ASSERT_TRUE(game.step());
    game.is_publishing = false;
    EXPECT_TRUE(game.step());
    // The last blocks still serve after 9.9 s of silence; the next 0.1 s makes them stale. Once
    // the game publishes again, frames return without a new connect().
    EXPECT_TRUE(game.step(9.9));
    EXPECT_EQ(game.step(0.1).error().kind, Kind::ConnectionStale);
    game.is_publishing = true;
    EXPECT_TRUE(game.step());
    game.screen = simulator::Screen::menu;
    EXPECT_EQ(game.step().error().kind, Kind::GameInMenus);
}

// Whatever stands in the blocks, the reader answers something sensible.
TEST(LmuReader, lives_with_odd_blocks) {
    struct Case {
        std::string_view what;
        std::function<void(LmuBlocks&)> spoil;
        // Empty where the reader is expected to deliver a frame in spite of the odd data.
        std::optional<Kind> error;
    };
    const std::vector<Case> cases{
        {"half written", [](auto& b) { b.motion.set(version_end, 0); }, Kind::NoNewData},
        {"standings half written", [](auto& b) { b.scoring.set(version_end, 0); }, Kind::NoNewData},
        {"nobody", [](auto& b) { b.scoring.set(scoring::count, 0); }, Kind::GameNotRunning},
        {"nobody moves", [](auto& b) { b.motion.set(motion::count, 0); }, Kind::GameNotRunning},
        {"a negative count", [](auto& b) { b.scoring.set(scoring::count, -1); }, Kind::GameNotRunning},
        {"300 cars",
         [](auto& b) { b.scoring.set(scoring::count, 300), b.motion.set(motion::count, 300); },
         {}},
        {"no speed",
         [](auto& b) {
             b.motion.row(motion::cars, 1).set(motion::velocity, {0, 0, nan});
         },
         Kind::NoNewData},
        {"a name without end",
         [](auto& b) {
             // The field is laid over the vehicle name as raw characters, because 0xFF occurs in
             // no valid UTF-8 text. The frame must come all the same.
             b.motion.row(motion::cars, 1).set(Field<std::array<char, 64>>{motion::vehicle.offset}, {"\xFF"});
         },
         {}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.what);
        LmuGame game({.cars = 2, .laps = 1});
        ASSERT_TRUE(game.connect());
        game.blocks.retouch = [&] { each.spoil(game.blocks); };
        const auto frame = game.step();
        // Turns a frame into an empty optional and a failure into its kind, so one comparison
        // covers both outcomes.
        EXPECT_EQ(frame ? std::nullopt : std::optional(frame.error().kind), each.error);
    }
}

TEST(LmuReader, follows_the_player_or_the_camera) {
    LogCapture log;
    LmuGame game({.cars = 6, .laps = 1});
    ASSERT_TRUE(game.connect());
    EXPECT_EQ(game.step()->car, simulator::lmu_car(4).vehicle);
    std::int32_t watched = 2;
    // The variable is captured by reference, so later changes of the watched car take effect
    // without setting the function again. Clearing the player's mark on car 4 is what makes the
    // reader a spectator.
    game.blocks.retouch = [&, &blocks = game.blocks] {
        blocks.scoring.row(scoring::cars, 4).set(scoring::is_player, 0);
        blocks.camera.set(camera::car, watched);
    };
    EXPECT_EQ(game.step()->car, simulator::lmu_car(2).vehicle);
    // No car has the number 77, so the reader falls back to the first row but still reports the
    // number it was given. With -1 below it reports None instead.
    watched = 77;
    EXPECT_EQ(game.step(5)->car, simulator::lmu_car(0).vehicle);
    EXPECT_TRUE(log.has("[LMU] Spectator mode: focused_car_id=Some(77), focused_idx=0"));
    watched = -1;
    EXPECT_EQ(game.step(5)->car, simulator::lmu_car(0).vehicle);
    EXPECT_TRUE(log.has("[LMU] Graphics buffer has invalid focused car ID: -1"));
    EXPECT_TRUE(log.has("[LMU] Spectator mode: focused_car_id=None, focused_idx=0"));
}

}
