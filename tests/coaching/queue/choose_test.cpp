/*
 * Plays situations to a whole Coach and checks what the driver hears, in which order, and why the
 * rest is dropped. A test offers lines, changes the situation or the voice, and lets the clock run
 * with drive_until, which returns the texts spoken in that time. Refusals are read from
 * last_reason and the logs. Clock, cooldowns and situation carry over within a test, so many steps
 * exist to get an earlier line out of the way.
 */
#include "base/log.h"
#include "coaching/queue/coach.h"
#include "coaching/queue/flashback.h"
#include "coaching/trigger.h"

#include <gmock/gmock.h>

#include <random>

namespace coaching {
namespace {

using enum Priority;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The log capture is declared before the coach, so it is there when the coach is built and still
// there when it is taken down.
struct Choosing : testing::Test {
    LogCapture main_log;
    Coach coach;
};

// The low line was offered first but goes behind both high ones, and by 115 it is too old to be
// said. The two high lines keep the order in which they came.
TEST_F(Choosing, says_the_most_urgent_first_and_then_the_oldest) {
    coach.offer(line("Wind from the left.", low, "wind"));
    coach.offer(line("It rains.", high, "weather"));
    coach.offer(line("Fuel is low.", high, "fuel"));
    EXPECT_THAT(coach.drive_until(115), ElementsAre("It rains.", "Fuel is low."));
    EXPECT_EQ(coach.last_reason(), "stale");
    EXPECT_THAT(coach.log_text(), HasSubstr("[ERROR] Stale drop (9"));
}

TEST_F(Choosing, lets_only_a_critical_line_interrupt) {
    coach.offer(line("A rather long story about the tyres, their pressures and what they mean today.", medium,
                     "story"));
    EXPECT_EQ(coach.drive_until(101).size(), 1U);
    // Plays a voice that is still in the middle of the story. The high line has to wait for it,
    // the critical one does not.
    coach.voice.idle = false;
    coach.offer(line("It rains.", high, "weather"));
    EXPECT_THAT(coach.drive_until(102), IsEmpty());
    // Read before the critical line is offered, because cutting in must raise the epoch as well as
    // ask for the interrupt.
    const auto epoch = coach.voice.delivery_epoch.load();
    coach.offer(line("Car stopped ahead!", critical, "danger"));
    EXPECT_THAT(coach.drive_until(102.1), ElementsAre("Car stopped ahead!"));
    EXPECT_TRUE(coach.queue.take_interrupt());
    EXPECT_GT(coach.voice.delivery_epoch, epoch);
    EXPECT_THAT(coach.log_text(), HasSubstr("Preempted (Medium cut short for Critical) [story]"));
}

TEST_F(Choosing, leaves_no_pause_between_the_corner_coach_and_what_cannot_wait) {
    // Both lines are critical; the trigger alone decides. Without one the line follows the corner
    // coach within half a second, while track_limits keeps the usual pause and comes in the three
    // seconds after.
    for (const auto& [trigger, at_once] : {std::pair(Trigger::none, true), {Trigger::track_limits, false}}) {
        SCOPED_TRACE(at_once);
        QueueCore& queue = core_of(coach.queue);
        // Moves the clock on by 100 and books that moment as the last speech, so the coach seems
        // to have just finished a corner line and the first round no longer counts.
        queue.last_spoken_at = coach.now += 100;
        queue.last_was_segment_line = true;
        queue.current.reset();
        coach.offer({.priority = critical, .trigger = trigger, .text = "Look out."});
        EXPECT_EQ(coach.drive_until(coach.now + 0.5).size(), at_once ? 1U : 0U);
        EXPECT_EQ(coach.drive_until(coach.now + 3).size(), at_once ? 0U : 1U);
    }
}

TEST_F(Choosing, lets_nothing_urgent_wait_in_silence) {
    coach.offer(line("It rains.", high, "weather"));
    coach.drive_until(104);  // it was said long ago, though its place is kept
    coach.offer(line("A car stands across the track.", critical, "danger"));
    // Allows a tenth of a second: the kept place must not make the critical line wait for a pause.
    EXPECT_EQ(coach.drive_until(104.1).size(), 1U);
}

TEST_F(Choosing, says_nothing_about_the_start_once_the_race_runs) {
    CoachingMessage launch = line("Get ready for the start, and be smooth on the throttle.");
    launch.trigger = Trigger::formation;
    // Offered first to take the voice, so that the launch line is still waiting when the start is
    // over. It is then dropped with a reason instead of being said late.
    coach.offer(line("It rains.", high, "weather"));
    coach.offer(launch);
    EXPECT_THAT(coach.drive_until(100.1), ElementsAre("It rains."));
    coach.queue.situation.start_is_over = true;
    EXPECT_THAT(coach.drive_until(110), IsEmpty());
    EXPECT_EQ(coach.last_reason(), "race_started");

    coach.queue.situation.start_is_over = false;
    launch.text = "Get ready now.";
    coach.offer(launch);
    EXPECT_THAT(coach.drive_until(111), ElementsAre("Get ready now."));
    // This time the line is already being spoken. No new line is offered, so the interrupt can
    // come from the changed situation alone.
    coach.voice.idle = false;
    coach.queue.situation.start_is_over = true;
    coach.drive_until(111.1);
    EXPECT_TRUE(coach.queue.take_interrupt()) << "the green comes in the middle of the line";
}

TEST_F(Choosing, says_nothing_about_warming_the_tyres_on_the_flying_lap) {
    CoachingMessage warm_up = line("One more corner or two, then push.");
    warm_up.trigger = Trigger::tire_warmup;
    // The rain again takes the voice, and the warm-up line is left waiting until the flying lap
    // makes it pointless.
    coach.offer(line("It rains.", high, "weather"));
    coach.offer(warm_up);
    EXPECT_THAT(coach.drive_until(100.1), ElementsAre("It rains."));
    coach.queue.situation.flying_lap = true;
    EXPECT_THAT(coach.drive_until(110), IsEmpty());
    EXPECT_EQ(coach.last_reason(), "out_lap_over");
}

// The push lap delays this line and does not drop it: it is silent at 102 and spoken once the lap
// is over.
TEST_F(Choosing, tells_of_the_setup_behind_the_flying_lap) {
    coach.queue.situation.push_lap = true;
    coach.offer(line("New tire pressures.", high, "setup_auto_apply_notification"));
    EXPECT_THAT(coach.drive_until(102), IsEmpty());
    coach.queue.situation.push_lap = false;
    EXPECT_THAT(coach.drive_until(104), testing::SizeIs(1));
}

TEST_F(Choosing, lets_the_engineer_say_hello_first) {
    const CoachingMessage setup{.key = "session.setup_ready_pits",
                                .priority = critical,
                                .trigger = Trigger::setup_ready,
                                .category = "setup_export_notification"};
    // The offer carries a key without text, so the expected sentence is taken from the same texts
    // that the coach uses.
    const std::string ready = coach.texts.translate(setup.key);
    // While the greeting is due, even a critical setup line is held back.
    coach.queue.greeting_is_due = true;
    coach.offer(setup);
    EXPECT_THAT(coach.drive_until(102), IsEmpty());
    CoachingMessage hello = line("Hello, I am your engineer.", high, "tev_intro");
    hello.trigger = Trigger::tev_intro;
    coach.queue.situation.driver_busy = true;
    coach.offer(hello);
    // Cleared after the hello has been offered. The other way round, the setup line would find
    // nothing in front of it and could go first.
    coach.queue.greeting_is_due = false;
    EXPECT_THAT(coach.drive_until(102.5), IsEmpty()) << "it waits for the end of the corner";
    coach.queue.situation.driver_busy = false;
    EXPECT_THAT(coach.drive_until(103), ElementsAre(hello.text)) << "and is not cut short";
    EXPECT_THAT(coach.drive_until(112), ElementsAre(ready));

    coach.queue.greeting_is_due = true;
    // A danger is the exception and does not wait for the greeting.
    coach.offer(line("Car stopped ahead!", critical, "danger"));
    EXPECT_THAT(coach.drive_until(120), ElementsAre("Car stopped ahead!"));
}

TEST_F(Choosing, says_what_help_there_will_be_before_it_speaks_of_setups) {
    const std::string setup = "I have no base setup for this car, so I cannot write you one.",
                      hello = "Hello, I am your engineer. Drive a few laps, and I will get to know you.",
                      help = "Practice. I will watch your lines and tell you where the time is.";
    coach.queue.greeting_is_due = true;
    coach.offer(line(setup, high, "setup_export_notification"));
    CoachingMessage greeting = line(hello, high, "tev_intro"), intro = line(help, medium, "session_intro");
    greeting.trigger = Trigger::tev_intro;
    intro.trigger = Trigger::session_intro;
    coach.offer(greeting);
    coach.offer(intro);
    coach.queue.greeting_is_due = false;
    // The introduction is only medium and the setup line high, yet the introduction goes first.
    // The order here follows what the lines are for, not their priority.
    EXPECT_THAT(coach.drive_until(140), ElementsAre(hello, help, setup));
}

TEST_F(Choosing, cuts_nobody_short_for_a_setup_that_he_cannot_load_out_there) {
    const std::string lesson = "Last time, you lost time at Pouhon. No early lift, then brake.";
    for (const bool in_pits : {true, false}) {
        SCOPED_TRACE(in_pits);
        // Empties the queue and its cooldowns so that the second round starts like the first and
        // the same lesson can be spoken again.
        coach.queue.clear();
        coach.queue.reset_cooldowns();
        coach.queue.situation.in_pits = false;
        coach.voice.idle = true;
        coach.offer(line(lesson, high, "story"));
        EXPECT_THAT(coach.drive_until(coach.now + 1), ElementsAre(lesson));
        coach.voice.idle = false;
        coach.queue.situation.in_pits = in_pits;
        coach.offer({.key = "session.setup_ready_pits",
                     .priority = critical,
                     .trigger = Trigger::setup_ready,
                     .category = "setup_export_notification"});
        // In the pits the setup line breaks into the lesson at once. On the track it waits until
        // the voice is free, and the check after that makes sure that it comes exactly once in
        // either case.
        EXPECT_EQ(coach.drive_until(coach.now + 1).size(), in_pits ? 1U : 0U);
        coach.voice.idle = true;
        EXPECT_EQ(coach.drive_until(coach.now + 9).size(), in_pits ? 0U : 1U);
    }
}

// In the first test a low line had gone stale by 115. This one is low too but still held at 130,
// and follows as soon as the greeting is no longer due.
TEST_F(Choosing, keeps_the_briefing_through_a_long_welcome) {
    coach.queue.greeting_is_due = true;
    coach.offer({.key = "loop.briefing.first",
                 .priority = low,
                 .category = "loop_briefing",
                 .text = "Last time, One cost you time.",
                 .segment_loop = LoopLine()});
    EXPECT_THAT(coach.drive_until(130), IsEmpty());
    coach.queue.greeting_is_due = false;
    EXPECT_THAT(coach.drive_until(131), ElementsAre("Last time, One cost you time."));
}

TEST_F(Choosing, repeats_only_what_is_critical) {
    const auto twice = [&](Priority priority) {
        for (int i = 0; i < 2; ++i) coach.offer({.priority = priority, .text = "Pit wall here."});
        return coach.drive_until(coach.now + 12).size();
    };
    EXPECT_EQ(twice(critical), 1U) << "the second replaces the first";
    // The same words are allowed again under another category because the line is critical. At
    // high priority they are refused, and the new category does not help, since it is the words
    // that are compared.
    coach.offer(line("Pit wall here.", critical, "other"));
    EXPECT_EQ(coach.drive_until(coach.now + 5).size(), 1U);
    coach.offer(line("Pit wall here.", high, "again"));
    EXPECT_THAT(coach.drive_until(coach.now + 5), IsEmpty());
    EXPECT_EQ(coach.last_reason(), "fingerprint_repeat");
}

// The two categories belong to one topic, so the lines go out as one message. The second gets a
// capital letter, and its own entry is dropped with the reason that it went into the first.
TEST_F(Choosing, joins_what_waits_on_one_topic) {
    coach.offer(line("Gap ahead is two seconds.", medium, "gap_analysis"));
    coach.offer(line("you are fourth", medium, "position_strategy"));
    EXPECT_THAT(coach.drive_until(101), ElementsAre("Gap ahead is two seconds. You are fourth"));
    EXPECT_EQ(coach.last_reason(), "consolidated_into_lead");
}

// Categories and priorities are those of the test above, but these two lines tell of the same gap.
// The second is dropped rather than joined on.
TEST_F(Choosing, joins_no_line_that_tells_the_same) {
    coach.offer({.key = "gap.ahead_closing",
                 .priority = medium,
                 .category = "gap_analysis",
                 .text = "2 seconds to the car ahead, and closing."});
    coach.offer({.key = "position.midfield_attack",
                 .priority = medium,
                 .category = "position_strategy",
                 .text = "2 to go, and P4 is 2 seconds away."});
    EXPECT_THAT(coach.drive_until(101), ElementsAre("2 seconds to the car ahead, and closing."));
    EXPECT_EQ(coach.last_reason(), "known_already");
}

// The offer succeeds although nothing can be said yet: the line is held, and category_held reports
// it until the driver is free.
TEST_F(Choosing, waits_until_the_driver_has_his_hands_free) {
    coach.queue.situation.driver_busy = true;
    EXPECT_TRUE(coach.offer(line("It rains.", high, "weather")));
    EXPECT_TRUE(coach.queue.category_held("weather"));
    EXPECT_THAT(coach.drive_until(105), IsEmpty());
    coach.queue.situation.driver_busy = false;
    EXPECT_THAT(coach.drive_until(106), ElementsAre("It rains."));
}

// Eight lines in one category, 50 seconds apart. The number changes each time, so that the rule
// against repeated words does not get in the way of what is tested here.
TEST_F(Choosing, tells_of_the_tires_on_the_third_way_out_too) {
    for (int line_number = 0; line_number < 8; ++line_number) {
        const std::string text = "Tires are at " + std::to_string(60 + line_number) + ".";
        EXPECT_TRUE(coach.offer(line(text, medium, "tire_warmup"))) << text;
        EXPECT_THAT(coach.drive_until(coach.now + 50), ElementsAre(text));
    }
}

TEST_F(Choosing, holds_nothing_for_a_topic_that_will_still_be_quiet_then) {
    coach.offer(line("Tires are warming up.", medium, "tire_warmup"));
    coach.drive_until(101);
    coach.queue.situation.driver_busy = true;
    // The category was heard a moment ago and would still be resting when the hold ends, so the
    // line is refused now instead of being kept for nothing.
    EXPECT_FALSE(coach.offer(line("Tires are ready.", medium, "tire_warmup")));
    EXPECT_EQ(coach.last_reason(), "category_cooldown");
    while (!coach.offer(line("Tires are ready.", medium, "tire_warmup"))) coach.now += 1;
    // The loop above moved the clock on second by second until the offer was accepted, with the
    // driver still busy. The line was therefore held, and it comes once his hands are free.
    coach.queue.situation.driver_busy = false;
    EXPECT_THAT(coach.drive_until(coach.now + 6), ElementsAre("Tires are ready."));

    coach.offer(line("You are fourth.", medium, "level6_comms"));
    coach.queue.situation.driver_busy = true;
    // Two different categories that share a wider one. No time passes between the offers, so the
    // accepted first line is enough to block the second; 26 seconds later it is taken and held.
    EXPECT_FALSE(coach.offer(line("It is wet.", high, "tire_compound")));
    EXPECT_EQ(coach.last_reason(), "super_category_cooldown");
    coach.now += 26;
    EXPECT_TRUE(coach.offer(line("It is wet.", high, "tire_compound")));
    EXPECT_TRUE(coach.queue.category_held("tire_compound"));
}

// The corner lies across the line: from 4900 on a lap of 5000 the mark at 100 is still 200 m
// ahead. At 106 it is 6 m behind, so the distance has to be reckoned around the lap and not by
// comparing the bare numbers.
TEST_F(Choosing, drops_a_hint_for_a_corner_that_lies_behind) {
    coach.queue.situation.lap_length_m = 5000;
    coach.queue.situation.distance_m = 4900;
    CoachingMessage hint = line("Brake at the bridge.", high, "hint");
    hint.due_distance_m = 100;
    hint.corner_label = "One";
    coach.offer(hint);
    coach.queue.situation.distance_m = 106;
    EXPECT_THAT(coach.drive_until(101), IsEmpty());
    EXPECT_EQ(coach.last_reason(), "past_deadline");
}

TEST_F(Choosing, announces_only_the_newest_personal_best_and_before_the_next_corner) {
    Situation& car = coach.queue.situation;
    car.lap_length_m = 5000;
    car.distance_m = 10;
    // The first corner lasts from 300 to 500. At 10 there is room for the news, at 310 he is in
    // the corner and it waits, at 600 the next braking point is far off and it is told.
    car.corners = {{.brake_m = 300, .exit_m = 500}, {.brake_m = 4000, .exit_m = 4990}};
    const auto best = [](std::string text) {
        return CoachingMessage{.priority = high,
                               .trigger = Trigger::lap_personal_best,
                               .category = "pb",
                               .text = std::move(text)};
    };
    coach.offer(best("Best lap."));
    coach.now += 0.5;
    // Half a second later the first best is still waiting, so the newer one takes its place and
    // the driver hears of one.
    coach.offer(best("Better lap."));
    EXPECT_EQ(coach.last_reason(), "routine_pb_superseded");
    EXPECT_THAT(coach.drive_until(101), ElementsAre("Better lap."));

    coach.drive_until(120);
    coach.offer(best("Best of all."));
    car.distance_m = 310;  // in the corner
    EXPECT_THAT(coach.drive_until(121), IsEmpty());
    car.distance_m = 600;
    EXPECT_THAT(coach.drive_until(122), ElementsAre("Best of all."));
}

// The categories differ on purpose: it is the shared trigger that makes the newer position replace
// the older one.
TEST_F(Choosing, keeps_only_the_newest_position) {
    coach.offer(
        {.priority = medium, .trigger = Trigger::position_change, .category = "a", .text = "Down to fifth."});
    coach.offer(
        {.priority = medium, .trigger = Trigger::position_change, .category = "b", .text = "Up to fourth."});
    EXPECT_THAT(coach.drive_until(101), ElementsAre("Up to fourth."));
    EXPECT_EQ(coach.last_reason(), "position_superseded");
}

TEST_F(Choosing, says_no_place_that_has_changed_again_and_none_twice) {
    const auto place = [](const std::string& number) {
        return CoachingMessage{.values = {{"pos", number}},
                               .priority = medium,
                               .trigger = Trigger::radio_position,
                               .category = "a",
                               .text = "P" + number + " now."};
    };
    // He is third, so a line that says fourth is out of date before it is spoken and is dropped
    // for that reason.
    coach.queue.situation.place = 3;
    coach.offer(place("4"));
    EXPECT_THAT(coach.drive_until(101), IsEmpty());
    EXPECT_EQ(coach.last_reason(), "place_changed");
    coach.offer(place("3"));
    EXPECT_THAT(coach.drive_until(110), ElementsAre("P3 now."));
    // Offered again long after any pause, and still refused, because third is the place he was
    // last told.
    coach.offer(place("3"));
    EXPECT_THAT(coach.drive_until(150), IsEmpty()) << "in between he was second for a moment";
    // Both lines name second place. The critical one goes first, and the other must not follow
    // with the same news.
    coach.queue.situation.place = 2;
    coach.offer(place("2"));
    coach.offer({.priority = Priority::critical,
                 .trigger = Trigger::radio_finallap,
                 .category = "race_awareness:final_lap",
                 .text = "Last lap, P2."});
    EXPECT_THAT(coach.drive_until(180), ElementsAre("Last lap, P2."));
}

// Whatever is offered, the driver never hears more than the settings allow.
TEST_F(Choosing, keeps_to_the_limits_in_a_flood_of_lines) {
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 chance(3);
    std::vector<double> heard;
    for (double end = coach.now + 1200; coach.now < end;) {
        for (int i = 0; i < 3; ++i)
            coach.offer(line(fmt::format("Line {}.", chance()), static_cast<Priority>(1 + chance() % 3),
                             fmt::format("c{}", chance() % 200)));
        // Steps of half a second: the time noted for a line is the end of its step and may lie up
        // to 0.5 behind the moment it began.
        for (const std::string& spoken : coach.drive_until(coach.now + 0.5)) {
            EXPECT_FALSE(spoken.empty());
            heard.push_back(coach.now);
        }
    }
    // Without a lower bound a coach that stays silent would pass the two checks below.
    EXPECT_GT(heard.size(), 50U);
    // Compares a line with the sixth before it. If seven lines span more than 59 seconds, no more
    // than about six fall into a minute. Starting at 6 keeps the index from running below zero.
    for (std::size_t i = 6; i < heard.size(); ++i) EXPECT_GT(heard[i] - heard[i - 6], 59);
    // The shortest pause between two neighbours, for all lines of the flood.
    for (std::size_t i = 1; i < heard.size(); ++i) EXPECT_GT(heard[i] - heard[i - 1], 2.9);
}

TEST_F(Choosing, gives_the_same_lines_for_the_same_drive) {
    const auto drive = [] {
        // A new coach for each drive, so nothing is left over from the first. The lines have keys
        // and no text, so the choice of wording has to repeat as well.
        Coach replay;
        std::vector<std::string> heard;
        for (int i = 0; i < 300; ++i) {
            replay.offer({.key = i % 2 ? "weather.rain_start_light" : "racefinish.p1",
                          .priority = static_cast<Priority>(i % 4),
                          .category = fmt::format("c{}", i % 7)});
            std::ranges::move(replay.drive_until(replay.now + 2), std::back_inserter(heard));
        }
        return heard;
    };
    const std::vector<std::string> first = drive();
    // Two empty lists would also be equal, so the drive must have said something.
    EXPECT_GT(first.size(), 10U);
    EXPECT_EQ(first, drive());
}

TEST_F(Choosing, tells_once_why_a_line_is_refused_for_a_minute) {
    const CoachingMessage hint{
        .priority = low, .category = "wind", .corner_label = "Four", .text = "Gusts in four."};
    coach.offer(hint);
    coach.drive_until(coach.now + 0.1);
    // Taken after the first offer has been dealt with, so that what follows in the log comes from
    // the refusals.
    const std::string before = coach.log_text();
    // About 1800 offers, one each 0.033 seconds. Both logs must show a single entry for them, or a
    // hint renewed on every frame would fill the files.
    for (double end = coach.now + 59; coach.now < end; coach.drive_until(coach.now + 0.033))
        coach.offer(hint);
    const std::string after = coach.log_text().substr(before.size());
    EXPECT_EQ(std::ranges::count(after, '\n'), 1) << after;
    EXPECT_EQ(main_log.count("Skipped"), 1U);
}

// The rain was spoken at a time that now lies in the future. Measured against it, the category
// would stay blocked until the clock had caught up.
TEST_F(Choosing, forgets_its_cooldowns_when_the_clock_jumps_back) {
    coach.offer(line("It rains.", high, "weather"));
    coach.drive_until(110);
    coach.now = 5;
    EXPECT_TRUE(coach.offer(line("It rains again.", high, "weather")));
    EXPECT_THAT(coach.drive_until(6), ElementsAre("It rains again."));
}

// The damage still matters after a pause; the corner hint and the setup line do not. The setup
// line's row was not announced, so it is handed back through take_unspoken_rows and not lost with
// the text.
TEST_F(Choosing, a_pause_keeps_what_still_matters) {
    coach.offer({.priority = high,
                 .trigger = Trigger::risk_damage,
                 .category = "level6_risk_assessment",
                 .text = "Damage."});
    coach.offer(line("Turn earlier.", high, "wind:T4"));
    coach.offer({.priority = high,
                 .category = "setup",
                 .text = "Brake bias one click back.",
                 .in_car_rows = {{7, 3}}});
    coach.queue.set_paused();
    EXPECT_EQ(coach.last_reason(), "pause_cleared");
    EXPECT_TRUE(main_log.has("CVX-4220: kept 1 durable message(s) across the pause\n"));
    EXPECT_THAT(coach.queue.take_unspoken_rows(), ElementsAre(InCarRow{7, 3}));
    EXPECT_THAT(coach.drive_until(105), ElementsAre("Damage."));
}

// The spin and the damage are undone by the flashback, the rain is not. One is known by its key
// and category, the other by its trigger.
TEST_F(Choosing, a_flashback_takes_back_mishaps_alone) {
    coach.offer({.key = "incident.spin", .priority = high, .category = "post_incident"});
    coach.offer({.priority = high, .trigger = Trigger::risk_damage, .category = "damage", .text = "Damage."});
    coach.offer(line("It rains.", high, "weather"));
    take_back_mishaps(coach.queue);
    EXPECT_EQ(coach.last_reason(), "flashback");
    EXPECT_THAT(coach.drive_until(120), ElementsAre("It rains."));
}

// The two calls do different things: reset_cooldowns lets the refused line in, while clear throws
// out what is waiting, so the line just accepted is not spoken.
TEST_F(Choosing, starts_afresh_after_a_reset) {
    coach.offer(line("It rains.", high, "weather"));
    coach.drive_until(108);
    EXPECT_FALSE(coach.offer(line("It rains more.", high, "weather")));
    coach.queue.reset_cooldowns();
    EXPECT_TRUE(coach.offer(line("It rains more.", high, "weather")));
    coach.queue.clear();
    EXPECT_EQ(coach.last_reason(), "queue_cleared");
    EXPECT_THAT(coach.drive_until(110), IsEmpty());
}

TEST_F(Choosing, drops_what_another_line_has_told_meanwhile) {
    EXPECT_TRUE(coach.offer({.key = "lap.weakest_sector", .priority = low, .category = "one"}));
    // Both are accepted, since nothing has been said yet. Once the high one is spoken, the low one
    // tells nothing new and goes, though their categories differ.
    EXPECT_TRUE(coach.offer({.key = "sector.recurring_loss", .priority = high, .category = "another"}));
    EXPECT_EQ(coach.drive_until(coach.now + 20).size(), 1U);
    EXPECT_EQ(coach.last_reason(), "known_already");
}

TEST_F(Choosing, tells_him_to_save_fuel_behind_the_stop_that_he_was_told_to_make) {
    coach.offer({.key = "pitwin.open", .priority = high, .category = "window"});
    coach.drive_until(coach.now + 20);
    const CoachingMessage save{.key = "fuel.critical_save", .priority = high, .category = "fuel"};
    EXPECT_FALSE(coach.offer(save));
    // The visit to the pits has to be seen as in and then out again. Only then does the stop lie
    // behind him, and the advice to save fuel no longer contradicts the call to come in.
    for (const bool in_pits : {true, false}) coach.queue.see({.race = true, .in_pits = in_pits});
    EXPECT_TRUE(coach.offer(save)) << coach.last_reason();
}

}

}
