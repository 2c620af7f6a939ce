/*
 * Feeds single stages of the loop with hand-made telemetry frames and made-up instants, and checks
 * what each step decides. Time is an argument of the steps, so minutes of driving pass at once;
 * only the pause tests wait, for a pool that does their lookups. Stages keep state between steps,
 * so the order of calls within a test is part of what it checks. Some also want to be told what
 * became of their decision, such as a result announced, an attempt failed or a line handed over,
 * before the next step. The fixture captures the log, because several stages are judged by how
 * often they write as well.
 */
#include "base/log.h"
#include "loop/coach/mental_lines.h"
#include "loop/coach/voice_watchdog.h"
#include "loop/frozen_data.h"
#include "loop/liveness.h"
#include "loop/overlay_layout.h"
#include "loop/race_finish.h"
#include "loop/reconnection.h"
#include "loop/silence.h"
#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

using namespace loop;
using namespace std::chrono_literals;
using telemetry::GameSessionStatus;
using telemetry::LapPhase;
using telemetry::PhaseChange;
using telemetry::TelemetryData;

namespace {

// The step between two frames wherever a test counts frames: 1900 of them make 62.7 s, 60 make
// 1.98 s and 61 make 2.013 s.
constexpr auto tick = 33ms;

struct Stages : testing::Test {
    LogCapture log;
    ManualClock clock;
    Instant at(std::chrono::milliseconds time) const { return start + time; }
    // Initialised from the clock, so it has to be declared after it. The clock is read only here
    // and not advanced; later instants are offsets from this one.
    Instant start = clock.now();
};

// Twenty cars are reported whatever the position, which lets a test put the player in place 21 or
// 25.
TelemetryData race_frame(std::int32_t lap, std::int32_t position, bool has_finished = false) {
    TelemetryData frame;
    frame.lap_number = lap;
    frame.session.session_type = telemetry::session_type::race;
    frame.signs.has_finished = has_finished;
    frame.opponents.player_position = position;
    frame.opponents.total_cars = 20;
    return frame;
}

TEST_F(Stages, data_is_frozen_from_the_121st_still_frame_until_the_car_moves) {
    FrozenData frozen;
    TelemetryData frame;
    frame.speed = 120;
    frame.distance = 500;
    EXPECT_FALSE(frozen.step(frame));  // it has just arrived there
    // The frame before this loop is the first with these values, so 120 repeats are still allowed
    // and the next one counts as frozen. The 50 frozen frames after that may write only one log
    // line between them.
    for (int i = 1; i <= 120; ++i) ASSERT_FALSE(frozen.step(frame)) << i;
    for (int i = 0; i < 50; ++i) ASSERT_TRUE(frozen.step(frame));
    EXPECT_EQ(log.count("appears frozen"), 1U);
    frame.distance = 501;
    EXPECT_FALSE(frozen.step(frame));
    EXPECT_EQ(log.count("Data resumed"), 1U);
    frame.distance = 0;  // on the way to the line some games tell no distance
    for (int i = 0; i < 200; ++i) {
        // The distance stays at 0 for 200 frames, well over the limit of 120, but a changing speed
        // is enough to show that data still arrives.
        frame.speed = 120 + static_cast<float>(i);
        ASSERT_FALSE(frozen.step(frame));
    }
    // Speed and distance both stand still here for longer than the limit. At a speed as low as 5
    // that must not be taken for frozen data.
    frame.speed = 5;  // who stands may stand
    for (int i = 0; i < 200; ++i) ASSERT_FALSE(frozen.step(frame));
}

TEST_F(Stages, only_the_edge_out_of_a_live_session_counts) {
    Liveness liveness;
    TelemetryData frame;
    const auto step = [&](GameSessionStatus status, std::optional<std::uint8_t> phase = {}) {
        frame.game_session_status = status;
        frame.session.session_phase = phase;
        return liveness.step(frame);
    };
    // The status is unknown, but a session phase is given, and that makes the frame count as live:
    // the pause in the next step is reported as an edge. The menu after it reports nothing, since
    // the live session had already been left. In the last step the status is unknown again, this
    // time without a phase, and so it ends the active session.
    EXPECT_EQ(step(GameSessionStatus::Unknown, 5), Liveness::Change::none);
    EXPECT_EQ(step(GameSessionStatus::Paused), Liveness::Change::paused);
    EXPECT_EQ(step(GameSessionStatus::MenuOrInactive), Liveness::Change::none);
    EXPECT_EQ(step(GameSessionStatus::Active), Liveness::Change::none);
    EXPECT_EQ(step(GameSessionStatus::Unknown), Liveness::Change::left_session);
}

TEST_F(Stages, a_result_is_said_two_seconds_after_the_line) {
    RaceFinish finish;
    auto now = start;
    // Returns the decision of the last frame only, and moves the shared time on, so each call
    // continues where the one before it stopped.
    const auto drive = [&](std::int32_t lap, std::int32_t position, bool is_home, int ticks) {
        RaceFinish::Decision decision;
        for (int i = 0; i < ticks; ++i)
            decision = finish.step(race_frame(lap, position, is_home), false, now += tick);
        return decision;
    };
    drive(9, 13, false, 1900);
    EXPECT_EQ(drive(9, 12, false, 60).coaching, RaceFinish::Coaching::open);
    EXPECT_EQ(drive(10, 15, true, 1).coaching, RaceFinish::Coaching::closed);  // shuffled at the line
    // The frame at the line was the first finished one. Sixty more end 1.98 s after it, just too
    // early; the 61st comes at 2.013 s and brings the result. The position is the one of that
    // moment, 12, not the 15 seen at the line.
    EXPECT_FALSE(drive(10, 12, true, 60).announce);
    const auto due = drive(10, 12, true, 1);
    ASSERT_TRUE(due.announce);
    EXPECT_EQ(due.announce->position, 12) << "won on the last metres";
    EXPECT_EQ(due.announce->field, 20);
    // Tells the stage that the result has been passed on. From then on it offers none, even over
    // another 100 finished frames, and coaching is open again.
    finish.announced();
    const auto after = drive(10, 12, true, 100);
    EXPECT_TRUE(!after.announce && after.coaching == RaceFinish::Coaching::open) << "it has been closed";
    finish.reset();
    EXPECT_EQ(drive(1, 12, false, 1).coaching, RaceFinish::Coaching::open);
}

TEST_F(Stages, a_team_mates_best_lap_is_none_of_his) {
    for (const bool was_away : {false, true}) {
        RaceFinish finish;
        auto now = start;
        const auto drive = [&](std::int32_t best_ms, bool is_away, bool is_home = false) {
            TelemetryData frame = race_frame(9, 3, is_home);
            frame.opponents.player_best_lap_time_ms = best_ms;
            if (is_away) frame.game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
            // Steps of 61 s make the second finished frame due at once, as the result waits only
            // two seconds.
            return finish.step(frame, false, now += 61s);
        };
        drive(101'000, false);
        // The best time falls from 101 to 100 s in this very frame. If the player is in the menu
        // meanwhile, the lap was not his and the result carries no best lap, although later frames
        // with him back repeat the same time.
        drive(100'000, was_away);
        drive(100'000, false);
        drive(100'000, false, true);
        const auto due = drive(100'000, false, true);
        ASSERT_TRUE(due.announce);
        EXPECT_EQ(due.announce->best_lap_ms, was_away ? std::nullopt : std::optional(100'000));
    }
}

TEST_F(Stages, who_finishes_last_is_one_of_the_field_though_others_have_left) {
    RaceFinish finish;
    auto now = start;
    for (int i = 0; i < 1900; ++i) finish.step(race_frame(9, 21), false, now += tick);
    finish.step(race_frame(10, 21, true), false, now += tick);
    const auto due = finish.step(race_frame(10, 21, true), false, now += 3s);
    ASSERT_TRUE(due.announce);
    // The frames report 20 cars, but a position of 21 proves that there were at least 21, so the
    // field is raised to that.
    EXPECT_EQ(due.announce->field, 21);
}

TEST_F(Stages, among_several_classes_the_result_is_that_of_the_own) {
    TelemetryData frame = race_frame(9, 25);
    frame.opponents.player_car_class = "GT3";
    frame.opponents.player_class_position = 2;
    frame.opponents.opponents.assign(24, {.is_active = true, .car_class = "Hypercar"});
    // Eleven of the 24 opponents share the player's class. With himself that makes a field of 12,
    // and his place in it is 2 instead of 25 overall.
    for (std::size_t i = 0; i < 11; ++i) frame.opponents.opponents[i].car_class = "GT3";
    RaceFinish finish;
    auto now = start;
    for (int i = 0; i < 1900; ++i) finish.step(frame, false, now += tick);
    frame.lap_number = 10;
    frame.signs.has_finished = true;
    finish.step(frame, false, now += tick);
    const auto due = finish.step(frame, false, now += 3s);
    ASSERT_TRUE(due.announce);
    EXPECT_EQ(due.announce->position, 2);
    EXPECT_EQ(due.announce->field, 12);
}

TEST_F(Stages, no_result_is_carried_into_the_next_session) {
    RaceFinish finish;
    auto now = start;
    for (int i = 0; i < 1900; ++i) finish.step(race_frame(9, 3), false, now += tick);
    finish.step(race_frame(10, 3, true), false, now += tick);
    TelemetryData practice = race_frame(1, 3);
    practice.session.session_type = telemetry::session_type::practice;
    // Three seconds after the line the result would be due, but this frame belongs to a practice
    // session. The result is dropped with one log line, and coaching stays closed in this step.
    const auto decision = finish.step(practice, false, now += 3s);
    EXPECT_TRUE(!decision.announce && decision.coaching == RaceFinish::Coaching::closed);
    EXPECT_EQ(log.count("CVX-3770"), 1U);
}

TEST_F(Stages, a_pause_lasts_as_long_as_the_game_runs) {
    BlockingPool pool;
    bool runs = true;
    Silence silence(pool, [&](names::GameKind) { return runs; });
    // Whether the game runs is looked up on the pool, so a step can only use an answer that has
    // already come back. The first step asks, the wait lets the answer arrive, and the second
    // step, one tick later, is the one that counts.
    const auto is_pause = [&](std::chrono::seconds after) {
        (void)silence.step(names::GameKind::F1, true, at(after));
        pool.wait_until_idle();
        return silence.step(names::GameKind::F1, true, at(after) + tick);
    };
    EXPECT_FALSE(silence.step(names::GameKind::F1, false, at(0s))) << "the game has said that it is over";
    EXPECT_TRUE(is_pause(1s));
    EXPECT_TRUE(is_pause(3600s));
    runs = false;
    EXPECT_FALSE(is_pause(3605s));
    silence.end();
    EXPECT_FALSE(is_pause(3700s));

    // Here the lookup never finds the game, so only time can end the pause: it still lasts at 599
    // s and is over at 601 s. The game above was found running, and its pause lasted for an hour.
    Silence on_a_console(pool, [](names::GameKind) { return false; });
    for (const auto& [after, lasts] : {std::pair{0s, true}, {599s, true}, {601s, false}})
        EXPECT_EQ(on_a_console.step(names::GameKind::F1, true, at(after)), lasts);

    // With the third argument answering true, the pause does not get those ten minutes. It holds
    // at first, while no answer is there, and is over one second later, once the pool has replied.
    Silence left_to_another(
        pool, [](names::GameKind) { return false; }, [](names::GameKind) { return true; });
    EXPECT_TRUE(left_to_another.step(names::GameKind::F1, true, at(0s)));
    pool.wait_until_idle();
    EXPECT_FALSE(left_to_another.step(names::GameKind::F1, true, at(1s)));
}

TEST_F(Stages, attempts_get_rarer_and_quieter) {
    struct Case {
        bool spectator;
        std::chrono::seconds away;
        int ticks;
    };
    for (const Case& c : {Case{false, 0s, 61},
                          {false, 301s, 152},
                          {true, 0s, 152},
                          {true, 61s, 303},
                          {true, 301s, 606},
                          {true, 601s, 909}}) {
        Reconnection reconnection;
        reconnection.disconnected(start);
        // Starts at 1 so that the successful call is counted too. The instant is the same in every
        // call, which shows that the gap is counted in calls and that the time away only selects
        // its length: 61 calls for a driver just disconnected, 152 after 301 s.
        int ticks = 1;
        while (!reconnection.step(names::GameKind::ACC, c.spectator, at(c.away))) ++ticks;
        EXPECT_EQ(ticks, c.ticks) << c.away.count();
    }
    Reconnection reconnection;
    reconnection.disconnected(start);
    // Of 21 failed attempts, five are logged as attempts and two, the 11th and the 21st, as
    // waiting. The failures logged are 7, the sum of both, so the other 14 attempts leave neither
    // line.
    for (int number = 1; number <= 21; ++number) {
        std::optional<Reconnection::Attempt> attempt;
        while (!attempt) attempt = reconnection.step(names::GameKind::LMU, false, start);
        reconnection.failed(*attempt, "Game not running");
    }
    EXPECT_EQ(log.count("Attempting Le Mans Ultimate connection"), 5U);
    EXPECT_EQ(log.count("Waiting for Le Mans Ultimate (attempt #"), 2U);
    EXPECT_TRUE(log.has("Waiting for Le Mans Ultimate (attempt #11") && log.has("(attempt #21"));
    EXPECT_EQ(log.count("failed: Game not running"), 7U);
}

TEST_F(Stages, a_layout_is_asked_for_when_the_session_has_been_the_same_for_three_seconds) {
    OverlayLayout layout;
    TelemetryData qualifying = race_frame(1, 1);
    qualifying.session.session_type = telemetry::session_type::qualifying;
    EXPECT_FALSE(layout.step(qualifying, true, start));
    // The change from qualifying to race starts the three seconds anew at 2 s. At 4.9 s only 2.9 s
    // have passed; at 5 s the layout is asked for, and again one second later, but not after 0.9
    // s.
    EXPECT_FALSE(layout.step(race_frame(1, 1), true, at(2s)));
    EXPECT_FALSE(layout.step(race_frame(1, 1), true, at(4900ms)));
    EXPECT_EQ(layout.step(race_frame(1, 1), true, at(5s))->kind, telemetry::SessionKind::race);
    EXPECT_FALSE(layout.step(race_frame(1, 1), true, at(5900ms)));
    EXPECT_TRUE(layout.step(race_frame(1, 1), true, at(6s)));
    EXPECT_FALSE(layout.step(TelemetryData{}, true, at(60s))) << "the fallback has had its time";

    OverlayLayout nameless;
    // Without a session type the stage waits longer, ten seconds from the first frame, and then
    // asks for a layout with no kind. If the second argument is false it does not wait at all.
    EXPECT_FALSE(nameless.step(TelemetryData{}, true, start));
    EXPECT_FALSE(nameless.step(TelemetryData{}, true, at(9900ms)));
    EXPECT_EQ(nameless.step(TelemetryData{}, true, at(10s))->kind, std::nullopt);
    EXPECT_TRUE(OverlayLayout().step(TelemetryData{}, false, start)) << "this game never names one";
}

TEST_F(Stages, a_state_of_mind_is_said_once_in_ninety_seconds) {
    MentalLines lines;
    // Plays the part of the caller: a line that is returned is accepted and handed over at the
    // same moment. The times, in seconds, are those the mutes count from: tilt handed over at 10
    // mutes its recovery at 50, hence the 40 s in the log.
    const auto say = [&](MentalState state, double now) {
        const std::string key = lines.step(state, now);
        if (!key.empty()) {
            lines.accepted(key);
            lines.handed_over(key, now);
        }
        return key;
    };
    EXPECT_EQ(say(MentalState::tilt, 10), "mental.tilt");
    EXPECT_EQ(say(MentalState::calm, 50), "") << "its opposite was just said";
    EXPECT_TRUE(log.has("CVX-5274 muted mental.tilt_recovery: reverses mental.tilt spoken 40s ago"));
    EXPECT_EQ(say(MentalState::flow, 60), "mental.flow");
    EXPECT_EQ(say(MentalState::pressing, 70), "") << "nobody is told that the flow is over";
    // Pressing was not spoken at 70, yet it was remembered as the state he was in, so calm is now
    // told as the recovery from it.
    EXPECT_EQ(say(MentalState::calm, 80), "mental.pressing_recovery");
    // Exactly 90 s after the first tilt at 10, so the limit itself is already enough.
    EXPECT_EQ(say(MentalState::tilt, 100), "mental.tilt");
    EXPECT_EQ(say(MentalState::flow, 900), "") << "who promises silence again and again keeps none";
    // Forgets what was said and when, so flow can be said again, even at a time that lies before
    // the earlier ones.
    lines.reset();
    EXPECT_EQ(say(MentalState::flow, 3), "mental.flow");
    lines.reset();
    EXPECT_EQ(say(MentalState::calm, 5), "") << "another session begins calmly";
}

TEST_F(Stages, a_silent_voice_is_noticed_only_on_the_track) {
    VoiceWatchdog watchdog;
    EXPECT_FALSE(watchdog.step(true, LapPhase::InPitBox, Instant(), start));
    // The wait begins here, on the track, and not at the start in the pit box. That is why 36 s
    // are reported at 96 s, not 96, while the silence of 16 s is counted from the last speech at
    // 80 s.
    EXPECT_FALSE(watchdog.step(true, LapPhase::HotLap, Instant(), at(60s)));
    EXPECT_FALSE(watchdog.step(true, LapPhase::HotLap, at(80s), at(90s))) << "it spoke ten seconds ago";
    const auto stuck = watchdog.step(true, LapPhase::HotLap, at(80s), at(96s));
    ASSERT_TRUE(stuck);
    EXPECT_EQ(stuck->waited_s, 36);
    EXPECT_EQ(stuck->silent_s, 16);
}

}
