/*
 * Drives the complete reader against a simulated game and checks the frames, errors and log lines
 * that come out. Each test sets up a game, connects, and then moves its time on with step, which
 * may return an error, or after, which gives a frame. Between these calls a test changes what the
 * game shows, such as its screen, its broadcast or the moment of the drive. The reader remembers
 * what it saw, so the order and length of the steps are part of each case.
 */
#include "base/log.h"
#include "stand_in_game.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/story/drive_story.h"
#include "telemetry/told.h"

#include <algorithm>
#include <cmath>
#include <set>

using namespace telemetry;
using Kind = TelemetryError::Kind;
using simulator::Happening;

namespace {

TEST(AccDriver, sees_every_lap_and_sector_of_a_practice) {
    LogCapture log;
    StandInGame game({.kind = simulator::Kind::practice, .cars = 6, .laps = 2});
    ASSERT_TRUE(game.connect());
    EXPECT_TRUE(log.has("[ACC] Static versions: sm_version='1.9' ac_version='1.7'"));
    EXPECT_TRUE(log.has("[ACC] Shared memory: graphics=true, physics=true, statics=true"));
    EXPECT_TRUE(log.has("Connected to Assetto Corsa Competizione"));

    std::set<std::int32_t> lap_times;
    std::vector<std::int32_t> sectors;
    TelemetryData frame;
    while (game.time < game.drive.end()) {
        frame = game.step(0.2).value();
        // The last lap time stays the same over many frames and is replaced by the next one, so
        // the set gathers each value once.
        lap_times.insert(frame.last_lap_time_ms);
        // Only changes are noted, which makes the result independent of the length of a step.
        if (sectors.empty() || sectors.back() != frame.sector_index) sectors.push_back(frame.sector_index);
    }
    const int player = game.drive.at(0).player;
    for (const Happening& happening : game.drive.happenings()) {
        if (happening.what != Happening::What::lap || happening.car != player) continue;
        EXPECT_TRUE(lap_times.contains(*happening.time_ms)) << *happening.time_ms;
    }
    // The drive begins in the last sector, before the line. Then come two full laps of 0, 1, 2 and
    // the beginning of a third, which is why the opponents below are on lap 3.
    EXPECT_EQ(sectors, (std::vector<std::int32_t>{2, 0, 1, 2, 0, 1, 2, 0}));

    EXPECT_EQ(frame.session.session_type, session_type::practice);
    EXPECT_EQ(frame.opponents.player_position, game.drive.at(game.time).cars[4].position);
    ASSERT_EQ(frame.opponents.opponents.size(), 5U);
    for (const OpponentData& car : frame.opponents.opponents) {
        EXPECT_TRUE(car.is_active);
        // Ids of the broadcast do not start at 0; taking off the id of car 0 gives the index the
        // simulator knows.
        const simulator::Driver driver = simulator::driver_of(car.id - simulator::acc_car_id(0));
        EXPECT_EQ(car.name, driver.first_name + " " + driver.last_name);
        EXPECT_TRUE(car.car_class && car.car_number);
        EXPECT_EQ(car.lap_number, 3);
    }
}

TEST(AccDriver, measures_race_gaps_by_passing_the_same_points) {
    StandInGame game({.kind = simulator::Kind::race, .cars = 3, .laps = 1});
    // Each car drives as the first one did 1.4 s earlier, so that they are now far apart and now close.
    game.moment_at = [&](double time) {
        simulator::Moment moment = game.drive.at(time);
        for (int car = 0; car < 3; ++car) {
            // Car 0 is where the drive has it now, car 1 where that was 1.4 s ago, car 2 where it
            // was 2.8 s ago. The true gap is therefore the same at any speed. The copy brings the
            // first car's position with it, so the next line has to set it anew.
            moment.cars[static_cast<std::size_t>(car)] = game.drive.at(time - 1.4 * car).cars[0];
            moment.cars[static_cast<std::size_t>(car)].position = car + 1;
        }
        return moment;
    };
    ASSERT_TRUE(game.connect());
    game.after(20);  // the session's clock starts with the race
    while (game.time < 150) {
        const TelemetryData frame = game.after(0.5);
        const OpponentData& second = frame.opponents.opponents[1];
        // The gaps of an opponent are in milliseconds, those of the player in seconds. The player
        // is the third car, hence 1.4 to the one ahead and 2.8 to the leader.
        ASSERT_NEAR(*second.delta_to_leader_ms, 1400, 20) << game.time;
        ASSERT_NEAR(*frame.opponents.gap_to_ahead, 1.4, 0.02) << game.time;
        ASSERT_NEAR(*frame.opponents.gap_to_leader, 2.8, 0.04) << game.time;
        ASSERT_EQ(second.laps_behind_leader, 0);
    }
}

TEST(AccDriver, is_not_taken_for_another_of_his_name) {
    // Cars 0 and 2 get the same name, and the player is car 2. Going by the name alone could pick
    // car 0, so the car number is what is compared.
    simulator::share_name(0, 2);
    StandInGame game({.kind = simulator::Kind::race, .cars = 3, .laps = 1});
    ASSERT_TRUE(game.connect());
    const SessionOpponents cars = game.after(20).opponents;
    // The shared name is kept outside the game object and would otherwise last into later tests.
    simulator::share_name(-1, -1);
    EXPECT_EQ(cars.player_car_number, std::to_string(simulator::driver_of(2).number));
}

TEST(AccDriver, keeps_the_cars_of_a_lost_broadcast_as_inactive_and_finds_it_again) {
    LogCapture log;
    StandInGame game({.kind = simulator::Kind::practice, .cars = 3, .laps = 3});
    ASSERT_TRUE(game.connect());
    const auto active = [](const TelemetryData& frame) {
        return std::ranges::count_if(frame.opponents.opponents, &OpponentData::is_active);
    };
    EXPECT_EQ(active(game.after(2)), 2);
    game.is_broadcasting = false;
    // Cars stay active through 4.5 s of silence and are inactive a second later. They remain in
    // the list, and the connection still counts as up at that time.
    EXPECT_EQ(active(game.after(4.5)), 2);
    TelemetryData frame = game.after(1);
    EXPECT_EQ(active(frame), 0);
    EXPECT_EQ(frame.opponents.opponents.size(), 2U);
    EXPECT_EQ(frame.session.broadcasting_connected, true);

    // Attempts follow at once, then after 10, 20, 40 and 40 s.
    std::vector<double> attempts;
    const double lost = game.time;
    // The fifth attempt comes about 110 s after the first and a sixth would follow 40 s later, so
    // 130 s hold exactly five.
    while (game.time < lost + 130) {
        // An attempt shows only as one more log line, so the count before and after each step of
        // 0.1 s tells when it was made. That step is also why the intervals may be off by 0.15 s.
        const std::size_t before = log.count("[BROADCAST_RECONNECT] Re-registering on existing socket");
        frame = game.after(0.1);
        if (log.count("[BROADCAST_RECONNECT] Re-registering on existing socket") > before)
            attempts.push_back(game.time - lost);
    }
    ASSERT_EQ(attempts.size(), 5U);
    for (std::size_t i = 1; i < attempts.size(); ++i)
        EXPECT_NEAR(attempts[i] - attempts[i - 1], (std::array{10, 20, 40, 40}[i - 1]), 0.15);
    EXPECT_EQ(frame.session.broadcasting_connected, false);
    // Without the broadcast a car still has its place on the track but no longer a name.
    EXPECT_TRUE(frame.opponents.opponents[0].world_position && frame.opponents.opponents[0].name.empty());

    game.is_broadcasting = true;
    // The cars are back within a second, although the next attempt would be due only some 20 s
    // later.
    EXPECT_EQ(active(game.after(1)), 2);
    EXPECT_TRUE(log.has("[BROADCAST_RECONNECT] Connection restored after 5 attempts"));
}

TEST(AccDriver, who_leaves_the_server_is_no_longer_of_the_field) {
    StandInGame game({.cars = 4, .laps = 3});
    game.moment_at = [&](double time) {
        simulator::Moment moment = game.drive.at(time);
        if (time > 60) moment.leave(1);
        return moment;
    };
    ASSERT_TRUE(game.connect());
    // Stops at 59 s, just before car 1 leaves at 60 s, to take the place and the field of four as
    // they were.
    game.after(59 - game.time);
    const std::int32_t place = game.step()->opponents.player_position;
    EXPECT_EQ(told(game.step()->opponents.total_cars), 4);
    const TelemetryData after = game.after(3);  // when the radio judges a place that was won
    // Car 1 was ahead of the player, who moves up by one when it is gone.
    EXPECT_EQ(after.opponents.player_position, place - 1);
    EXPECT_EQ(told(after.opponents.total_cars), 3);
    game.is_broadcasting = false;
    // Losing the broadcast must not bring back the car that left: the field stays at three.
    EXPECT_EQ(told(game.after(20).opponents.total_cars), 3);
}

TEST(AccDriver, who_is_lapped_finishes_behind_the_leader) {
    StandInGame game({.cars = 3, .laps = 2});
    game.moment_at = [&](double time) {  // just in front of the leader, with a lap less
        constexpr double in_front = 20;
        simulator::Moment moment = game.drive.at(time);
        simulator::CarState& own = moment.cars[static_cast<std::size_t>(moment.player)];
        own = game.drive.at(time + in_front).cars[static_cast<std::size_t>(moment.player)];
        own.position = 3;
        // On the first lap there is none to take off, and the count must not fall below zero.
        if (own.completed_laps > 0) --own.completed_laps;
        return moment;
    };
    ASSERT_TRUE(game.connect());
    DriveStory story;
    std::vector<bool> finished;  // at each crossing behind the end of the clock
    while (game.time < game.drive.end() + 140) {
        auto frame = game.step();
        // A step may bring no frame, and such a step is no part of the story.
        if (!frame) continue;
        const DriveEvents events = story.step(*frame, game.clock.now());
        if (events.crossed_line && frame->session.session_phase >= session_phase::over)
            finished.push_back(frame->signs.has_finished == true);
    }
    // At his first crossing the clock has run out but the leader has not finished, so he has to go
    // round once more. The second crossing, behind the leader, ends his race.
    EXPECT_EQ(finished, (std::vector{false, true}));
}

TEST(AccDriver, knows_the_best_lap_without_a_broadcast) {
    StandInGame game({.kind = simulator::Kind::practice, .cars = 3, .laps = 2});
    game.is_broadcasting = false;
    ASSERT_TRUE(game.connect());
    // Before the first full lap there is no best one, which must show as no value and not as zero.
    EXPECT_FALSE(game.after(1).opponents.player_best_lap_time_ms);
    // Stops a second before the end, so that the best lap taken from the drive and the frame read
    // 0.2 s later belong to the same state.
    game.after(game.drive.end() - game.time - 1);
    const simulator::Moment moment = game.drive.at(game.time);
    const double best = moment.cars[static_cast<std::size_t>(moment.player)].best_lap.value();
    EXPECT_EQ(game.after(0.2).opponents.player_best_lap_time_ms, std::lround(best * 1000));
}

TEST(AccDriver, a_silent_broadcast_begins_no_session) {
    StandInGame game({.kind = simulator::Kind::qualifying, .cars = 2, .laps = 3});
    // If the reader fell back on this number while the broadcast is silent, the index would jump
    // from 0 to 2 and look like a new session.
    game.session = 2;  // of the weekend; the broadcast counts from its own first one
    ASSERT_TRUE(game.connect());
    const TelemetryData before = game.after(5);
    EXPECT_EQ(before.session.session_index, 0);
    game.is_broadcasting = false;
    for (int i = 0; i < 200; ++i) {
        // Covers both the silence and the return of the broadcast, as either could change the
        // index.
        if (i == 70) game.is_broadcasting = true;
        const TelemetryData frame = game.step().value();
        ASSERT_EQ(frame.session.session_index, before.session.session_index) << i;
        ASSERT_EQ(frame.session.session_type, session_type::qualifying);
        ASSERT_EQ(frame.signs.session, before.signs.session);
    }
}

TEST(AccDriver, waits_in_the_menu_and_says_so_once) {
    StandInGame game({.cars = 2, .laps = 1});
    ASSERT_TRUE(game.connect());
    // Begins after the first connection, so that only what is logged in the menu is counted.
    LogCapture log;
    game.screen = simulator::Screen::menu;
    // The new screen has to be in the memory before connect looks at it.
    game.publish();
    for (int attempt = 0; attempt < 3; ++attempt)
        EXPECT_EQ(game.connect().error().kind, Kind::ConnectionStale);
    EXPECT_EQ(log.count("ACC shared memory is empty - the game has not loaded a session yet"), 1U);
    game.screen = simulator::Screen::driving;
    EXPECT_TRUE(game.connect());
    EXPECT_TRUE(log.has("[ACC] Validation PASSED: packet_id changed"));
}

TEST(AccDriver, tells_a_pause_from_a_left_session) {
    LogCapture log;
    StandInGame game({.cars = 2, .laps = 1});
    ASSERT_TRUE(game.connect());
    game.after(1);
    game.screen = simulator::Screen::pause;
    // A single step without news is no more than that; only after another 3.1 s does the
    // connection count as stale. The pause is logged once however often this is asked.
    EXPECT_EQ(game.step().error().kind, Kind::NoNewData);
    EXPECT_EQ(game.step(3.1).error().kind, Kind::ConnectionStale);
    EXPECT_EQ(game.step().error().kind, Kind::ConnectionStale);
    EXPECT_FALSE(game.reader->is_in_menus());
    EXPECT_TRUE(game.reader->is_paused());
    EXPECT_EQ(log.count("ACC paused mid-session"), 1U);
    game.screen = simulator::Screen::menu;
    // The same standstill as in a pause, so only the screen can tell the two apart.
    game.after(4);
    EXPECT_TRUE(game.reader->is_in_menus());
    EXPECT_FALSE(game.reader->is_paused());
}

TEST(AccDriver, refuses_the_pages_of_assetto_corsa) {
    LogCapture log;
    StandInGame game({.cars = 2, .laps = 1});
    // Only the version text differs between refusal and success here. Repeated attempts are
    // refused each time but logged once.
    game.pages.game_version = u"1.16.4";
    for (int attempt = 0; attempt < 2; ++attempt)
        EXPECT_EQ(game.connect().error().kind, Kind::GameNotRunning);
    EXPECT_EQ(log.count("[ACC] Refusing connection: shared memory belongs to Assetto Corsa"), 1U);
    game.pages.game_version = u"1.7";
    EXPECT_TRUE(game.connect());
}

TEST(AccDriver, finds_no_pages_or_only_some) {
    ReaderOptions options{.shared_memory_folder = testing::TempDir() + "nothing"};
    ManualClock clock;
    const auto reader = acc::make_reader(options, clock);
    EXPECT_EQ(reader->connect().error().kind, Kind::SharedMemoryNotFound);

    simulator::PublishedBlock physics(options.shared_memory_folder, "acpmf_physics", 800);
    // The physics page alone is enough to connect, but a frame needs the graphics page as well.
    // Once that appears, the same connection goes on, and the static page is not needed at all.
    EXPECT_TRUE(reader->connect());
    EXPECT_EQ(reader->read_frame().error().kind, Kind::NotConnected);
    simulator::PublishedBlock graphics(options.shared_memory_folder, "acpmf_graphics", 1588);
    EXPECT_TRUE(reader->read_frame());
}

}
