/*
 * Checks what is made of Forza's datagram of 331 bytes, from which much has to be worked out. The
 * ForzaFrame tests write fields at their offsets and feed Laps or PitStop one datagram after
 * another, since the track, the place on the lap and a stop follow from how lap number, distance
 * and speed change. The ForzaReader tests send a simulated game or bare UDP packets through the
 * reader, for pauses, sessions and refused sizes. Verdicts on tracks are kept outside Laps and
 * outlive a fixture, so tests that judge a track use different ordinals.
 */
#include "base/log.h"
#include "platform/read_text.h"
#include "platform/replace_file.h"
#include "simulator/published_block.h"
#include "simulator/udp_server.h"
#include "telemetry/forza/datagram.h"
#include "telemetry/forza/frame.h"
#include "telemetry/stand_in/lock_step.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

#include <future>

using namespace telemetry;
using namespace telemetry::forza;
using Kind = TelemetryError::Kind;

namespace {

using Number = Field<float>;
using Byte = Field<std::uint8_t>;

struct ForzaFrame : testing::Test {
    std::vector<std::byte> bytes = std::vector<std::byte>(331);
    simulator::WrittenFields fields{bytes};
    Laps laps;

    // Sends one datagram and gives the key of the track after it. A lap is measured from one
    // change of the lap number to the next, so a verdict takes two changes. The ordinal fills the
    // last four bytes, 327 to 330.
    std::string track_at(std::uint16_t lap, float travelled, std::int32_t ordinal) {
        fields.set(Field<std::uint16_t>{300}, lap);
        fields.set(Number{280}, travelled);
        fields.set(Field<std::int32_t>{327}, ordinal);
        laps.follow(Fields(bytes));
        return laps.track().key;
    }
};

TEST_F(ForzaFrame, is_converted_exactly) {
    fields.set(Field<std::int8_t>{308}, 127);
    fields.set(Byte{303}, 255);
    // The game sends Fahrenheit: 212 is 100 degrees Celsius, and 32 is 0.
    fields.set(Field<Wheels>{256}, {212, 32, 32, 32});
    // Three wheels of four make a wetness of 0.75, a mean, while the single wheel set in the next
    // line is enough for a full kerb_vibration.
    fields.set(Field<Wheels>{132}, {1, 1, 1, 0});
    fields.set(Field<std::array<std::int32_t, 4>>{116}, {0, 0, 0, 1});
    fields.set(Field<std::int32_t>{216}, 4);
    fields.set(Number{20}, 9.81F);
    // Slip is scaled by 0.12 and keeps its sign: -2 becomes -0.24, and 0.5 becomes 0.06.
    fields.set(Field<Wheels>{84}, {-2, 0.5F, 0, 0});
    fields.set(Number{284}, 90);
    fields.set(Number{292}, 91.5F);
    laps.follow(Fields(bytes));
    const TelemetryData read = car_frame(Fields(bytes), laps);
    // No gear has been written, and 0 in the datagram stands for reverse, not for neutral.
    EXPECT_EQ(read.gear, -1);
    EXPECT_EQ(read.steer_angle, 180);
    EXPECT_EQ(read.throttle, 1);
    EXPECT_EQ(told(read.tyre_core_temp), (Wheels{100, 0, 0, 0}));
    EXPECT_EQ(read.session.wetness, 0.75F);
    EXPECT_EQ(read.surface_grip, 0.5F);
    EXPECT_EQ(read.kerb_vibration, 1);
    EXPECT_EQ(read.vehicle_class, "S");
    EXPECT_EQ(read.g_lat, -1);  // a right turn
    EXPECT_EQ(told(read.slip_ratio), (Wheels{-0.24F, 0.06F, 0, 0}));
    EXPECT_FALSE(read.delta_to_best_ms.is_told());
}

// The game names no kind of session.
TEST_F(ForzaFrame, may_be_of_a_race_once_somebody_was_ahead) {
    const auto may_be_race = [&](std::uint8_t place, float race_time) {
        fields.set(Byte{302}, place);
        fields.set(Number{296}, race_time);
        laps.follow(Fields(bytes));
        return car_frame(Fields(bytes), laps).session.may_be_race();
    };
    // The four calls are one story, for Laps remembers that somebody was ahead. Only the race time
    // falling from 40 to 2 makes it forget, so the order must stay.
    EXPECT_FALSE(may_be_race(1, 20));
    EXPECT_TRUE(may_be_race(2, 30));
    EXPECT_TRUE(may_be_race(1, 40)) << "he has won the place";
    EXPECT_FALSE(may_be_race(1, 2)) << "another drive";
}

TEST_F(ForzaFrame, believes_a_track_that_is_as_long_as_it_should_be) {
    const LogCapture log;
    EXPECT_EQ(track_at(2, 0, 21), "forza_21");
    EXPECT_EQ(track_at(3, 4000, 21), "forza_21");  // seen from its middle
    EXPECT_EQ(log.count("Track ordinal"), 0U);
    // The lap between the two changes has 9'880 - 4'000 = 5'880 m, 10 m less than the circuit. The
    // key is still the old one, and the name appears with the next session, which lap 1 at 0 m
    // begins.
    EXPECT_EQ(track_at(4, 9880, 21), "forza_21");  // laps of one session keep one track
    EXPECT_TRUE(
        log.has("[FORZA] Track ordinal 21 confirmed: measured lap 5880 m matches Silverstone Racing "
                "Circuit Grand Prix Circuit (5890 m)"));
    EXPECT_EQ(track_at(1, 0, 21), "Silverstone");
    EXPECT_EQ(laps.track().layout, "Grand Prix Circuit");
    EXPECT_EQ(laps.track().former, "forza_21");

    track_at(2, 0, 21);
    // 5'000 m is too far from 5'890, and that costs even a confirmed track its name. The next lap
    // has exactly 10'890 - 5'000 = 5'890 m and changes nothing.
    EXPECT_EQ(track_at(3, 5000, 21), "forza_21");
    EXPECT_EQ(track_at(4, 10'890, 21), "forza_21");  // once rejected, always rejected
    EXPECT_EQ(track_at(1, 0, 21), "forza_21");
    EXPECT_EQ(log.count("[FORZA] Track ordinal 21 rejected"), 1U);
}

TEST_F(ForzaFrame, knows_a_confirmed_track_when_the_program_starts_again) {
    const std::string file = testing::TempDir() + "forza_tracks.json";
    ASSERT_TRUE(platform::replace_file(file, "[33]"));
    keep_confirmed_tracks(file);
    // The file lists 33, so the name is there with the first datagram and without a measured lap.
    EXPECT_EQ(track_at(1, 0, 33), "Nurburgring");
    judge_track(35, 5250);
    save_confirmed_tracks();
    const std::string kept = platform::read_utf8_text(file).value();
    EXPECT_NE(kept.find("33"), std::string::npos);
    EXPECT_NE(kept.find("35"), std::string::npos);
    keep_confirmed_tracks("");
}

TEST_F(ForzaFrame, names_a_track_that_only_this_game_has) {
    // Lap 2 is the one that is measured, from 100 m to 100 + length. The last call begins a new
    // session, because a name found on the way is given out only there.
    const auto after_a_lap = [&](std::int32_t ordinal, float length) {
        track_at(1, 0, ordinal);
        track_at(2, 100, ordinal);
        track_at(3, 100 + length, ordinal);
        return track_at(1, 0, ordinal);
    };
    EXPECT_EQ(after_a_lap(67, 4800), "Maple Valley Full Circuit");
    EXPECT_EQ(after_a_lap(78, 16'400), "forza_78");  // Fujimi Kaido, which would be taken for Fuji
    EXPECT_EQ(after_a_lap(9999, 4800), "forza_9999");
}

TEST_F(ForzaFrame, measures_no_lap_that_it_has_not_seen_whole) {
    const LogCapture log;
    track_at(1, 0, 0);
    track_at(2, 100, 0);
    // The number jumps from 2 to 4, so the 8'900 m up to here are no single lap, and the 500 m
    // that follow must not be judged either.
    track_at(4, 9000, 0);
    track_at(5, 9500, 0);
    EXPECT_EQ(log.count("Track ordinal"), 0U);
}

TEST_F(ForzaFrame, has_a_place_on_the_lap_once_the_lap_was_seen_to_begin) {
    const auto place_at = [&](std::uint16_t lap, float lap_time, float travelled) {
        fields.set(datagram::lap_time, lap_time);
        track_at(lap, travelled, 0);
        return laps.distance(Fields(bytes));
    };
    EXPECT_EQ(place_at(0, 90, 3'000), std::nullopt);  // joined in mid-lap
    EXPECT_EQ(place_at(0, 120, 4'000), std::nullopt);
    EXPECT_EQ(place_at(1, 0, 5'000), 0);
    EXPECT_EQ(place_at(1, 10, 5'400), 400);
    laps = {};
    // At 4 s and 60 m the drive has only just begun, so the distance travelled is the place on the
    // lap. The 90 s at the first call above show that the beginning was missed.
    EXPECT_EQ(place_at(0, 4, 60), 60);  // off the grid
    EXPECT_EQ(place_at(0, 10, 200), 200);
}

TEST_F(ForzaFrame, knows_who_comes_home_by_his_speed_at_the_line) {
    PitStop stop;
    const auto is_in_lane = [&](std::uint16_t lap, float speed) {
        fields.set(datagram::lap, lap);
        fields.set(datagram::speed, speed);
        stop.follow(Fields(bytes));
        return stop.is_in_lane();
    };
    EXPECT_FALSE(is_in_lane(0, 10));
    EXPECT_FALSE(is_in_lane(1, 60));
    EXPECT_FALSE(is_in_lane(1, 15)) << "a slow corner";
    EXPECT_FALSE(is_in_lane(2, 35));
    // Only the speed at a change of lap decides: 22 is slow enough and 35 is not, and the 15
    // before it came in mid-lap. Once in the lane, 5 keeps him there and 30 lets him out, although
    // the lap number is the same.
    EXPECT_TRUE(is_in_lane(3, 22));
    EXPECT_TRUE(is_in_lane(3, 5));
    EXPECT_FALSE(is_in_lane(3, 30)) << "on the next lap";
}

TEST(ForzaReader, tells_a_stop_by_what_it_brings) {
    LockStep game("forza", {.kind = simulator::Kind::race, .cars = 5, .laps = 5});
    ASSERT_TRUE(game.connect());
    int stops = 0;
    bool was_in_pit = false;
    for (game.time = 400; game.time < 500;) {
        const auto frame = game.step();
        if (!frame) break;
        const simulator::Moment truth = game.drive.at(game.time);
        const simulator::CarState& car = truth.cars[static_cast<std::size_t>(truth.player)];
        EXPECT_TRUE(!frame->is_in_pit || car.speed < 1) << game.time;
        // exchange() hands back the last state and stores the new one, so a stop counts once, at
        // its first frame, however many frames it lasts.
        stops += !std::exchange(was_in_pit, frame->is_in_pit) && frame->is_in_pit;
    }
    EXPECT_EQ(stops, 1);
}

TEST(ForzaReader, hints_now_and_then_at_another_format) {
    ManualClock clock;
    ReaderOptions options;
    const simulator::UdpServer game(0);
    const auto send_to_port = [&](std::size_t size) {
        game.send({.port = options.forza_udp_port}, std::vector<std::byte>(size));
    };
    EXPECT_FALSE(create_telemetry_reader(names::GameKind::Forza, options, clock)) << "nobody sends";
    // Making a reader blocks until a packet comes, so it gets a thread of its own. This one sends
    // again every 5 ms, since a packet sent before the port is open would be lost.
    auto connecting = std::async(
        std::launch::async, [&] { return create_telemetry_reader(names::GameKind::Forza, options, clock); });
    while (connecting.wait_for(std::chrono::milliseconds(5)) != std::future_status::ready) send_to_port(331);
    auto active = connecting.get();
    ASSERT_TRUE(active);
    // Waits for the packets sent above to arrive. They are all zeros and must not make a frame, or
    // error() would have nothing to give.
    while (active->reader->read_frame().error().kind == Kind::NoNewData) {}
    const LogCapture log;
    const auto send = [&](std::size_t size) {
        send_to_port(size);
        EXPECT_FALSE(active->reader->read_frame());
    };
    send(324);
    send(324);
    EXPECT_EQ(active->reader->read_frame().error().kind, Kind::GameNotRunning);
    EXPECT_EQ(log.count("[FORZA] Ignoring 324-byte packet, Forza Horizon format."), 1U);
    send(311);
    EXPECT_EQ(log.count("[FORZA] Ignoring"), 1U);
    clock.advance(std::chrono::seconds(10));
    send(311);
    // There is one hint in ten seconds of the manual clock. The first 324 was logged; the second
    // one and the two of 311 make the three.
    EXPECT_TRUE(log.has("setting (3 refused)"));
    EXPECT_EQ(log.count("[FORZA] Ignoring 311-byte packet, expected 331 bytes."), 1U);
    send(331);  // in a menu
}

struct ForzaGame : LockStep {
    ForzaGame() : LockStep("forza", {.cars = 2, .laps = 2}) {}
    // Reads once a second and drops the results, so the reader lives through the pause as a row of
    // reads and not as one leap of the clock.
    void pause(int seconds) {
        screen = simulator::Screen::pause;
        for (int second = 0; second < seconds; ++second) step(1);
    }
    auto begin_race() {
        screen = simulator::Screen::driving;
        game->begin_session();
        time = 0;
        return step();
    }
};

TEST(ForzaReader, keeps_the_race_through_a_pause_of_ten_minutes_at_most) {
    ForzaGame game;
    ASSERT_TRUE(game.connect());
    const TelemetryData before = game.after(30);
    game.pause(60);
    EXPECT_EQ(game.step().error().kind, Kind::NoNewData);
    EXPECT_TRUE(game.active->reader->is_paused());
    game.screen = simulator::Screen::driving;
    EXPECT_EQ(game.step()->signs.session, before.signs.session);
    EXPECT_FALSE(game.active->reader->is_paused());
    // One second more than ten minutes: the silence that was a pause after 60 s is now the end of
    // the session.
    game.pause(601);
    EXPECT_EQ(game.step().error().kind, Kind::ConnectionStale);
    EXPECT_FALSE(game.active->reader->is_paused());
}

TEST(ForzaReader, another_race_is_another_session_and_the_last_one_is_ended_first) {
    ForzaGame game;
    ASSERT_TRUE(game.connect());
    const TelemetryData before = game.after(30);
    game.pause(5);
    EXPECT_NE(game.begin_race()->signs.session, before.signs.session);
    game.after(30);
    game.pause(60);
    // After 5 s of pause the new race came at once with its new session. After 60 s the reader
    // first reports the old one as ended, and frames come again once it has been connected anew.
    EXPECT_EQ(game.begin_race().error().kind, Kind::ConnectionStale);
    EXPECT_FALSE(game.active->reader->is_paused());
    game.active->reader->disconnect();
    ASSERT_TRUE(game.connect());
    EXPECT_TRUE(game.step());
}

TEST(ForzaReader, a_game_that_is_gone_is_not_paused) {
    LockStep game("forza", {.cars = 2, .laps = 1});
    ASSERT_TRUE(game.connect());
    ASSERT_TRUE(game.step());
    game.screen = simulator::Screen::pause;
    game.step();
    // Now nothing is sent at all, while a paused game still sends. That is why 3 s are enough for
    // ConnectionStale here, though the last screen was the pause.
    game.is_publishing = false;
    EXPECT_EQ(game.step(3).error().kind, Kind::ConnectionStale);
}

}
