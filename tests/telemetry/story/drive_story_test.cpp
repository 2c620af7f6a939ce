/*
 * Feeds hand-written frames to a DriveStory and checks the events it makes of them: crossings of
 * the line, laps and their times, phases, sessions, flashbacks and who has finished a race. The
 * fixture keeps one frame, which a test changes between steps, and a clock that moves by as much
 * as the test says, so that long drives take no time. A change counts from the next step on, and
 * as the story remembers what it saw before, the order of changes and steps is the substance of a
 * test. The story also writes into the frame, above all has_finished, which tests read back after
 * a step.
 */
#include "telemetry/story/drive_story.h"

#include "base/log.h"
#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace telemetry;
using namespace std::chrono_literals;

namespace {

// A test writes what the game shows; some seconds may pass between two frames.
struct Story : testing::Test {
    // A car at speed on the first lap of a practice. Tests rely on these values where they do not
    // set their own, such as the 180 km/h with which a lap starts.
    Story() {
        frame.lap_number = 1;
        frame.speed = 180;
        frame.track = "Spa";
        frame.session.session_type = session_type::practice;
        frame.game_session_status = GameSessionStatus::Active;
    }
    // The clock moves before the story sees the frame, so the frame counts as shown at the end of
    // that time.
    DriveEvents after(Instant::duration time) { return story.step(frame, now += time); }
    DriveEvents next() { return after(33ms); }

    LogCapture log;
    DriveStory story;
    TelemetryData frame;
    Instant now = Instant() + 1h;
};

TEST_F(Story, a_lap_ends_at_the_line_and_is_complete_when_its_time_is_there) {
    next();
    after(100s);
    frame.lap_number = 2;
    frame.last_lap_time_ms = 99'900;
    DriveEvents events = next();
    EXPECT_TRUE(events.crossed_line && events.lap && !events.awaits_lap_time);
    EXPECT_EQ(events.lap->lap_time, 99.9);

    // Lap 2 ends while the game still tells the 99.9 s of lap 1. The crossing is reported at once
    // and only once, and the lap follows when the told time changes, under its own number 2
    // although the frame says 3 by then.
    after(91s);
    frame.lap_number = 3;
    events = next();
    EXPECT_TRUE(events.crossed_line && !events.lap && events.awaits_lap_time)
        << "99.9 is that of the lap before";
    EXPECT_FALSE(after(2s).crossed_line);
    frame.last_lap_time_ms = 91'234;
    events = next();
    ASSERT_TRUE(events.lap);
    EXPECT_EQ(events.lap->lap_time, 91.234);
    EXPECT_EQ(events.lap->lap_number, 2);

    // Here the time changes one frame before the number. The story has to remember that it is new,
    // or it would wait at the line for a change that has already been.
    after(92s);
    frame.last_lap_time_ms = 92'345;  // some games renew it a moment before the number
    next();
    frame.lap_number = 4;
    events = next();
    ASSERT_TRUE(events.lap);
    EXPECT_EQ(events.lap->lap_time, 92.345);
}

TEST_F(Story, the_first_lap_waits_for_its_time_too) {
    next();
    after(100s);
    // No time has been told so far, so there is nothing to mistake for this lap's own, and still
    // the story waits rather than using what it measured.
    frame.lap_number = 2;
    EXPECT_TRUE(next().awaits_lap_time);
    after(1s);
    frame.last_lap_time_ms = 100'012;
    EXPECT_EQ(next().lap.value().lap_time, 100.012);
}

TEST_F(Story, a_number_that_moves_on_twice_is_one_lap) {
    next();
    after(100s);
    frame.lap_number = 2;
    frame.last_lap_time_ms = 99'900;
    EXPECT_TRUE(next().lap);
    after(2s);
    frame.lap_number = 3;
    // 100 steps of 33 ms are 3.3 s, longer than the 3 s after which a wait is over in other tests,
    // so no lap comes out of the end of the wait either.
    for (int i = 0; i < 100; ++i) ASSERT_FALSE(next().lap) << "99.9 is that of the first one";
}

TEST_F(Story, a_lap_without_a_time_does_not_take_that_of_the_next_one) {
    next();
    after(60s);
    frame.lap_number = 2;
    EXPECT_TRUE(next().awaits_lap_time);
    after(2s);
    frame.lap_number = 3;
    EXPECT_TRUE(next().crossed_line);
    // Two laps have ended without a time when one arrives. It goes to lap 2, the latest, and lap 1
    // gets none.
    frame.last_lap_time_ms = 67'736;
    EXPECT_EQ(next().lap.value().lap_number, 2);
}

TEST_F(Story, a_lap_has_a_time_that_a_lap_can_have) {
    // Both bounds are themselves allowed, and a millisecond beyond them is not. NaN is listed as
    // it compares false with everything, so a check that only asks for too small or too large
    // would let it through.
    for (const double time : {30.0, 1800.0}) EXPECT_TRUE(checked({.lap_time = time}));
    for (const double time : {29.999, 1800.001, std::numeric_limits<double>::infinity(), std::nan("")})
        EXPECT_FALSE(checked({.lap_time = time}));
    EXPECT_TRUE(log.has("Rejecting lap 0 with out-of-bounds time 29.999s (valid range: 30.0s - 1800.0s)"));
}

TEST_F(Story, the_way_out_of_the_pits_may_share_its_number_with_the_first_lap) {
    EXPECT_EQ(next().phase.to, LapPhase::OutLap);
    after(80s);
    // The lap number stays 1 from the pits through the first timed lap, so laps_from_line alone
    // tells that the line was passed. The lap begins anew there without counting as a crossing,
    // because no lap has ended.
    frame.signs.laps_from_line = 1;
    DriveEvents events = next();
    EXPECT_TRUE(events.lap_begins_anew && !events.crossed_line);
    EXPECT_EQ(events.phase.to, LapPhase::HotLap);
    after(98s);
    frame.lap_number = 2;
    frame.last_lap_time_ms = 98'033;
    events = next();
    ASSERT_TRUE(events.crossed_line && events.lap);
    // What belongs to the way out must be dropped when the lap begins anew, or the first timed lap
    // would pass for an out lap. Its 98.033 s are the 98 s and one frame since then.
    EXPECT_FALSE(events.lap->was_out_lap || events.lap->visited_pit_lane);
    EXPECT_EQ(events.lap->start_speed, 180);
}

TEST_F(Story, a_lap_that_begins_slowly_is_good_on_a_road_from_a_to_b_alone) {
    next();
    // Begins a lap at 24 km/h in the origin and ends it at x metres from there, so the distance
    // between both ends is what tells a road from a circuit.
    const auto lap_that_ends_at = [&](float x) {
        frame.speed = 24;
        frame.player_world_position = Vec3{};
        ++frame.signs.laps_from_line;
        EXPECT_TRUE(next().lap_begins_anew);
        after(156s);
        frame.speed = 120;
        frame.player_world_position = Vec3{x, 0, 0};
        ++frame.lap_number;
        // Added and not set, so that the told time is another one at every call; the same one
        // again would leave the lap waiting.
        frame.last_lap_time_ms += 156'000;
        return next().lap.value();
    };
    // Twice, so that the second run shows that nothing of the first is carried over. An end 3000 m
    // away makes the slow start a normal one, while 10 m away it means that the car came from the
    // pits.
    for (int run = 0; run < 2; ++run) {
        const DrivenLap lap = lap_that_ends_at(3000);
        EXPECT_TRUE(lap.began_at_speed() && !lap.is_pit_lap() && lap.was_seen_whole);
    }
    EXPECT_TRUE(lap_that_ends_at(10).is_pit_lap());
}

TEST_F(Story, who_takes_over_from_a_team_mate_is_on_no_lap_yet) {
    frame.lap_number = 3;
    EXPECT_EQ(next().phase.to, LapPhase::HotLap);
    frame.session.session_type = session_type::race;
    // The team mate drives for ten minutes, in which the game shows no active drive. The jump from
    // lap 3 to lap 9 must not be taken for laps of this driver, who stands in the pits.
    frame.game_session_status = GameSessionStatus::MenuOrInactive;
    after(600s);
    frame.game_session_status = GameSessionStatus::Active;
    frame.lap_number = 9;
    frame.speed = 0;
    frame.is_in_pit = frame.is_in_pit_lane = true;
    EXPECT_EQ(next().phase.to, LapPhase::PreSession);
}

TEST_F(Story, a_race_times_its_first_lap_from_the_green_light) {
    frame.session.session_type = session_type::race;
    frame.session.session_phase = session_phase::formation_lap;
    // The formation lap passes the line and comes back to the grid while the lap number stays 1.
    for (const float place : {0.97F, 0.001F, 0.97F}) {
        frame.normalized_position = place;
        after(45s);
    }
    // The green light begins the lap for the clock, and the line a little later begins it again
    // for the samples. The time still runs from the light: 3 s to the line and 100 s round make
    // the 103 s told at the end.
    frame.session.session_phase = session_phase::running;
    EXPECT_TRUE(next().lap_begins_anew);
    EXPECT_FALSE(after(3s).lap_begins_anew);
    frame.normalized_position = 0.001F;
    EXPECT_TRUE(next().lap_begins_anew) << "its samples begin at the line";
    frame.normalized_position = 0.999F;
    EXPECT_FALSE(after(100s).lap_begins_anew);
    frame.normalized_position = 0.001F;
    frame.lap_number = 2;
    frame.last_lap_time_ms = 103'000;
    const DriveEvents events = next();
    EXPECT_TRUE(events.crossed_line && !events.lap_begins_anew);
    EXPECT_EQ(events.lap.value().lap_time, 103);
}

TEST_F(Story, who_joins_a_race_on_its_first_lap_ends_it_at_the_line) {
    frame.session.session_type = session_type::race;
    frame.session.session_phase = session_phase::running;
    // The race already runs when the first frame comes, so no green light was seen. Passing from
    // 0.999 to 0.001 is then the end of lap 1 and must not begin it anew, as it does for those who
    // start from the grid.
    for (const float place : {0.4F, 0.999F, 0.001F}) {
        frame.normalized_position = place;
        EXPECT_FALSE(after(40s).lap_begins_anew);
    }
    frame.lap_number = 2;  // follows the place by a moment
    frame.last_lap_time_ms = 150'000;
    const DriveEvents events = next();
    ASSERT_TRUE(events.lap);
    EXPECT_EQ(events.lap->lap_time, 150);
    EXPECT_FALSE(events.lap->was_seen_whole);
}

TEST_F(Story, another_session_is_another_number_or_kind_or_a_clock_that_goes_back) {
    using Change = void (*)(TelemetryData&);
    // With is_numbered the game gives its sessions a number. That number then decides, and a clock
    // that goes back is a flashback; without it the same clock means a restart.
    const struct {
        const char* what;
        Change change;
        bool is_numbered, begins;
    } cases[] = {
        {"next number", [](TelemetryData& f) { ++*f.signs.session; }, true, true},
        {"flashback", [](TelemetryData& f) { f.lap_number = 4, *f.session.session_elapsed_ms -= 9000; }, true,
         false},
        {"qualifying", [](TelemetryData& f) { f.session.session_type = session_type::qualifying; }, false,
         true},
        {"not told for a moment", [](TelemetryData& f) { f.session.session_type.reset(); }, false, false},
        {"other track", [](TelemetryData& f) { f.track = "Monza"; }, false, true},
        {"same track, other name", [](TelemetryData& f) { f.track = "Spa-Francorchamps"; }, false, false},
        {"restart", [](TelemetryData& f) { f.lap_number = 1, f.session.session_elapsed_ms = 0.0F; }, false,
         true},
        {"restart on the first lap", [](TelemetryData& f) { f.session.session_elapsed_ms = 0.0F; }, false,
         true},
        {"out of the car", [](TelemetryData& f) { f.lap_number = 0; }, false, false},
        {"only the time left is told",
         [](TelemetryData& f) {
             // The time left goes from 20 s to an hour. As it can only fall within a session, a
             // rise stands for the elapsed time that is no longer told.
             f.session.session_elapsed_ms.reset();
             f.session.time_remaining_ms = 3'600'000.0F;
         },
         false, true},
        {"cars still out behind the flag",
         [](TelemetryData& f) {
             // Here the time left rises too, from 20 s to 160 s, but the session is marked as
             // ending, so it is the same one.
             f.session.time_remaining_ms = 160'000.0F;
             f.session.session_ending = true;
         },
         false, false},
    };
    for (const auto& c : cases) {
        story = {};
        TelemetryData shown = frame;
        if (c.is_numbered) shown.signs.session = 77;
        shown.lap_number = 5;
        shown.session.session_elapsed_ms = 600'000.0F;
        shown.session.time_remaining_ms = 20'000.0F;
        // The second step, 20 s later, takes the story past the first seconds in which a game may
        // still correct itself. Without it a change of kind would not count as another session.
        const auto before = story.step(shown, now += 1s).session;
        (void)story.step(shown, now += 20s);
        c.change(shown);
        const DriveEvents events = story.step(shown, now += 33ms);
        EXPECT_EQ(events.session_begins, c.begins) << c.what;
        EXPECT_EQ(events.session != before, c.begins) << c.what;
    }
}

// Behind the end of its time some games tell none.
TEST_F(Story, a_practice_that_has_run_out_may_begin_anew) {
    frame.session.time_remaining_ms = 5'000;
    next();
    after(20s);
    // That the time is gone is no sign by itself. The story has to keep the last one told across
    // the gap, or it could not see that half an hour is more than before.
    frame.session.time_remaining_ms.reset();
    EXPECT_FALSE(after(10s).session_begins);
    frame.session.time_remaining_ms = 1'800'000;
    EXPECT_TRUE(after(10s).session_begins);
}

TEST_F(Story, a_game_that_has_just_connected_may_change_its_mind) {
    next();
    // 2 s after the first frame another kind of session is taken as a correction, 10 s later as a
    // new session.
    frame.session.session_type = session_type::qualifying;
    EXPECT_FALSE(after(2s).session_begins);
    frame.session.session_type = session_type::race;
    EXPECT_TRUE(after(10s).session_begins);
}

// The game restarts between two races of an evening, or hangs in the middle of one.
TEST_F(Story, who_watches_knows_behind_a_lost_connection_whether_it_is_the_same_race) {
    using Change = void (*)(TelemetryData&);
    const struct {
        const char* what;
        Change change;
        bool is_another;
    } cases[] = {
        {"20 s later",
         [](TelemetryData& f) {
             *f.session.session_elapsed_ms += 20'000;
             *f.session.time_remaining_ms -= 20'000;
         },
         false},
        {"20 s later, and the game counts its sessions anew",
         [](TelemetryData& f) {
             *f.session.session_elapsed_ms += 20'000;
             // The index falls from 2 to 0, but the clock went on by the 20 s that passed, and
             // that weighs more.
             f.session.session_index = 0;
         },
         false},
        {"the next race, on its grid",
         [](TelemetryData& f) {
             f.session.session_phase = session_phase::pre_formation;
             f.session.session_elapsed_ms.reset();
         },
         true},
        {"the next race, under way", [](TelemetryData& f) { f.session.session_elapsed_ms = 90'000.0F; },
         true},
        {"a longer one, which has run for longer",
         [](TelemetryData& f) {
             // The elapsed time alone would fit, as it has grown. The whole length gives it away:
             // 900 + 2700 = 3600 s, against 600 + 1200 = 1800 s before.
             f.session.session_elapsed_ms = 900'000.0F;
             f.session.time_remaining_ms = 2'700'000.0F;
         },
         true},
        {"on another track",
         [](TelemetryData& f) {
             // The clock could be that of the same race, so the track alone has to tell.
             f.session.session_elapsed_ms = 900'000.0F;
             f.track = "Monza";
         },
         true},
    };
    frame.session.session_type = session_type::race;
    frame.session.session_phase = session_phase::running;
    frame.session.session_elapsed_ms = 600'000.0F;
    frame.session.time_remaining_ms = 1'200'000.0F;
    frame.session.session_index = 2;
    for (const auto& c : cases)
        for (const bool is_numbered : {false, true}) {
            story = {};
            TelemetryData shown = frame;
            if (is_numbered) shown.signs.session = 3;
            const auto step = [&](Instant::duration time) { return story.step(shown, now += time, true); };
            const std::uint32_t before = step(10s).session;
            (void)step(10s);
            story.connected(true);
            TelemetryData first;  // tells next to nothing
            first.game_session_status = GameSessionStatus::Active;
            // A frame without track, kind or clock must decide nothing, or the comparison with the
            // race before would be lost on it.
            EXPECT_FALSE(story.step(first, now += 20s, true).session_begins) << c.what;
            if (is_numbered) shown.signs.session = 1;  // the reader counts anew
            c.change(shown);
            std::uint32_t begun = 0;
            // The decision may take a few frames, so the steps are summed up. It must come exactly
            // once for another race and not at all for the same one, with or without a session
            // number.
            for (int second = 0; second < 10; ++second) begun += step(1s).session_begins;
            EXPECT_EQ(begun, c.is_another) << c.what;
            EXPECT_EQ(step(1s).session, before + c.is_another) << c.what;
        }
}

TEST_F(Story, a_drivers_race_is_the_same_behind_a_lost_connection) {
    frame.session.session_type = session_type::race;
    frame.session.session_phase = session_phase::running;
    frame.session.time_remaining_ms = 1'200'000.0F;
    frame.lap_number = 7;
    const std::uint32_t before = next().session;
    after(10s);
    story.connected();
    frame.session.session_phase = session_phase::pre_session;  // he has it paused
    frame.lap_number = 1;                                      // counted anew
    // Neither the lap number, which falls from 7 to 1, nor the phase before the start makes it
    // another race for a driver who has just been connected again.
    EXPECT_EQ(next().session, before);
    frame.session.session_phase = session_phase::running;
    EXPECT_EQ(after(10s).session, before);
}

TEST_F(Story, who_goes_back_drives_the_lap_on_or_another_one_or_begins_it_anew) {
    frame.signs.session = 77;
    frame.lap_number = 5;
    frame.current_lap_time_ms = 60'000;
    next();
    // Gives whether it was a flashback and whether the lap begins anew. The counter of times gone
    // back moves by one for each call, and the step behind it must not report the same one again.
    const auto go_back_to = [&](std::int32_t lap, std::int32_t lap_time_ms) {
        ++frame.signs.times_gone_back;
        frame.lap_number = lap;
        frame.current_lap_time_ms = lap_time_ms;
        const DriveEvents events = next();
        EXPECT_FALSE(next().flashback);
        return std::pair(events.flashback, events.lap_begins_anew);
    };
    // Back to 50 s of the same lap, it is driven on. Back into lap 4, another lap is under way and
    // begins anew as well. Back to 0 ms it is no flashback but a fresh start of the lap.
    EXPECT_EQ(go_back_to(5, 50'000), std::pair(true, false));
    EXPECT_EQ(go_back_to(4, 80'000), std::pair(true, true));
    EXPECT_EQ(go_back_to(4, 0), std::pair(false, true));
    after(90s);
    frame.lap_number = 5;
    EXPECT_TRUE(next().crossed_line);
}

TEST_F(Story, two_laps_may_take_the_same_time) {
    frame.last_lap_time_ms = 91'234;
    next();
    // With the frame at the line the lap took 91.253 s, so the told 91.234 s could be its own as
    // well as the old one. The story waits for a change and takes the told time when none comes
    // within 3 s.
    after(91'220ms);
    frame.lap_number = 2;
    EXPECT_TRUE(next().awaits_lap_time) << "the one that is told may be that of the lap before";
    EXPECT_EQ(after(3s).lap.value().lap_time, 91.234);
}

TEST_F(Story, a_lap_has_its_own_time_also_when_it_was_joined_just_before_the_line) {
    frame.last_lap_time_ms = 95'000;
    next();
    after(1s);
    frame.lap_number = 2;
    // Just a second of this lap was seen. The told 95 s are from before and must not be given to
    // it; the 93 s that follow are its own, however little of it was seen.
    EXPECT_FALSE(next().lap);
    frame.last_lap_time_ms = 93'000;
    EXPECT_EQ(next().lap.value().lap_time, 93);
}

TEST_F(Story, a_lap_that_was_joined_on_the_way_has_the_time_of_the_game_or_none) {
    next();
    after(49s);
    frame.lap_number = 2;
    EXPECT_TRUE(next().awaits_lap_time);
    // The story has seen only the 49 s since it was joined, so it cannot put its own measure in
    // the place of a missing time. After 3 s it gives up, and no lap comes of it.
    DriveEvents events = after(3s);
    EXPECT_FALSE(events.lap || events.awaits_lap_time) << "nobody knows what it took";
    after(138s);
    frame.lap_number = 3;
    frame.last_lap_time_ms = 141'000;
    events = next();
    ASSERT_TRUE(events.lap);
    EXPECT_TRUE(events.lap->was_seen_whole);
    EXPECT_FALSE(events.lap->was_out_lap) << "that was the one without a time";

    // A new connection makes the running lap one that was joined on the way. The game's 142 s
    // still count, but the lap is marked as not seen whole.
    story.connected();
    next();
    after(50s);
    frame.lap_number = 4;
    frame.last_lap_time_ms = 142'000;
    events = next();
    ASSERT_TRUE(events.lap);
    EXPECT_FALSE(events.lap->was_seen_whole);
}

TEST_F(Story, a_short_oval_has_short_laps) {
    // The lower bound of 30 s is no use on an 850 m oval, where 21 s is a real lap; on 3500 m it
    // is refused. The length follows from the distance and the place on the lap: 765 m at 0.9 are
    // 850 m.
    for (const auto& [length_m, is_lap] : {std::pair{850.0F, true}, {3500.0F, false}}) {
        story = {};
        frame.lap_number = 1;
        // The frame outlives the story, so the second round must clear the time that the first one
        // left in it.
        frame.last_lap_time_ms = 0;
        next();
        for (const auto& [lap, ms] : {std::pair{2, 30'500}, {3, 21'000}}) {
            frame.normalized_position = 0.9F;
            frame.distance = 0.9F * length_m;
            after(21s);
            frame.lap_number = lap;
            frame.last_lap_time_ms = ms;
            EXPECT_EQ(next().lap.has_value(), lap == 2 || is_lap) << length_m;
        }
    }
}

TEST_F(Story, a_pause_is_no_part_of_a_lap) {
    next();
    frame.lap_number = 2;
    next();
    after(50s);
    frame.game_session_status = GameSessionStatus::Paused;
    after(1s);
    after(180s);
    frame.game_session_status = GameSessionStatus::Active;
    after(0s);
    // Only 50 s before and 50 s behind the pauses count. Neither the 181 s shown as paused nor the
    // 60 and 120 s around this call belong to the lap. As it was seen whole and no time is told,
    // the measured one stands in for it after the wait.
    story.pause(now += 60s);  // another one, in which the game is silent
    after(120s);
    after(50s);
    frame.lap_number = 3;
    next();
    const DriveEvents events = after(3s);  // the game tells no time
    EXPECT_NEAR(events.lap.value().lap_time, 100, 0.2);
}

TEST_F(Story, a_race_ends_for_each_car_at_its_crossing_behind_the_leader) {
    frame.session.session_type = session_type::race;
    frame.session.session_phase = session_phase::running;
    frame.opponents.player_position = 3;
    frame.lap_number = 7;
    frame.opponents.opponents = {{.id = 7, .lap_number = 9, .lap_distance = 0.6F, .race_position = 1},
                                 {.id = 8, .lap_number = 8, .lap_distance = 0.9F, .race_position = 2}};
    auto& cars = frame.opponents.opponents;
    next();
    frame.session.session_phase = session_phase::over;  // the clock is at 0, and everybody still drives
    next();
    // The player and the second car pass the line here while the leader is still on his lap, so
    // both have another one to drive although the time is up.
    frame.lap_number = 8;  // a lap behind: he crosses the line before the leader does
    cars[1].lap_distance = 0.1F;
    next();
    EXPECT_FALSE(*frame.signs.has_finished || *cars[1].has_finished);
    const auto next_with = [&](float leader, float other) {
        // Cleared before each step, so that what is read afterwards was written by that step and
        // is not left over from the one before.
        for (auto& car : cars) car.has_finished.reset();
        frame.signs.has_finished.reset();
        cars[0].lap_distance = leader;
        cars[1].lap_distance = other;
        next();
    };
    after(60s);
    next_with(0.94F, 0.6F);
    // The leader's place falls from 0.94 to 0.01: he is over the line and home. From now on a
    // crossing ends the race for whoever makes it, also for the player, who is a lap down.
    next_with(0.01F, 0.7F);
    EXPECT_TRUE(*cars[0].has_finished && !*cars[1].has_finished && !*frame.signs.has_finished);
    after(90s);
    frame.lap_number = 9;
    next_with(0.1F, 0.8F);
    EXPECT_TRUE(*frame.signs.has_finished && !*cars[1].has_finished);
    next_with(0.2F, 0.01F);
    // Who has finished stays so, though the flags were cleared and the leader rolls on.
    EXPECT_TRUE(*cars[0].has_finished && *cars[1].has_finished && *frame.signs.has_finished);
}

// The leader is over the line before the time is up, and has a lap to go.
TEST_F(Story, a_place_that_turns_behind_the_line_ends_no_lap) {
    frame.session.session_type = session_type::race;
    frame.session.session_phase = session_phase::running;
    frame.lap_number = 7;
    frame.opponents.player_position = 2;
    frame.opponents.opponents = {{.id = 7, .lap_number = 9, .race_position = 1}};
    // Shows the leader at a place on the lap with his lap clock, and gives what the story makes of
    // him in that step.
    const auto leader_at = [&](float place, std::int32_t clock_ms) {
        OpponentData& leader = frame.opponents.opponents[0];
        leader.lap_distance = place;
        leader.current_lap_time_ms = clock_ms;
        leader.has_finished.reset();
        frame.signs.has_finished.reset();
        next();
        return *leader.has_finished;
    };
    leader_at(0.94F, 114'000);
    leader_at(0.978F, 118'000);
    // The lap clock starts again at 0.98, so the line lies there, while the place turns to 0
    // later, at about 2 s into the lap. Going by the place would end his race there, a lap too
    // early.
    leader_at(0.98F, 100);
    frame.session.session_phase = session_phase::over;
    EXPECT_FALSE(leader_at(0.99F, 1'000));
    EXPECT_FALSE(leader_at(0.01F, 2'900));
    after(100s);
    EXPECT_FALSE(leader_at(0.94F, 114'000));
    EXPECT_FALSE(leader_at(0.978F, 118'000));
    frame.opponents.player_lap = 7;  // as the others' laps, and not yet on his last one
    // A lap later the clock falls from 118 s to 0.1 s with the time already up, and this crossing
    // is his last.
    EXPECT_TRUE(leader_at(0.98F, 100));
    EXPECT_EQ(frame.opponents.opponents[0].lap_number, 10) << "home, though his lap is counted later";
    EXPECT_EQ(frame.opponents.opponents[0].lap_distance, 0);
    // The game itself still counts lap 9, so the 10 written by the story is put back to what the
    // next frame would show.
    frame.opponents.opponents[0].lap_number = 9;
    frame.lap_number = 8;  // lapped, and a second behind him
    EXPECT_TRUE(leader_at(0.99F, 1'000));
    EXPECT_TRUE(*frame.signs.has_finished);
    EXPECT_EQ(frame.opponents.player_lap, 8);
}

TEST_F(Story, who_takes_the_lead_on_the_last_metres_wins) {
    frame.session.session_type = session_type::race;
    frame.session.session_phase = session_phase::over;
    frame.lap_number = 9;
    frame.normalized_position = 0.93F;
    frame.opponents.player_position = 2;
    frame.opponents.opponents = {{.id = 7, .lap_number = 9, .lap_distance = 0.94F, .race_position = 1}};
    next();
    frame.lap_number = 10;
    frame.normalized_position = 0.001F;
    // The player has crossed the line and the other car has not, yet the told places still have
    // him second. The story must go by who is over the line first, or nobody would have won.
    frame.opponents.opponents[0].lap_distance = 0.999F;
    frame.opponents.opponents[0].has_finished.reset();
    frame.signs.has_finished.reset();
    next();
    EXPECT_TRUE(*frame.signs.has_finished && !*frame.opponents.opponents[0].has_finished);
}

TEST_F(Story, a_game_that_tells_who_has_finished_is_believed) {
    frame.session.session_type = session_type::race;
    // No line is crossed and no phase is told, so the outcome alone decides. A car that retired is
    // out of the race but has not finished it.
    frame.outcome = Outcome::finished;
    next();
    EXPECT_TRUE(*frame.signs.has_finished);
    frame.signs.has_finished.reset();
    frame.outcome = Outcome::retired;
    next();
    EXPECT_FALSE(*frame.signs.has_finished);
}

}
