/*
 * Puts lines to a coaching queue through Coach::offer and checks which it takes and, where it
 * refuses, for what reason. A test sets up the driver's situation or the queue's memory, offers a
 * line, and may let time run with drive_until so that the line is spoken. Much depends on the
 * difference between a line that still waits and one that was heard, since the two count
 * differently against the next offer. To reach a crowded minute or a full lap at once, some tests
 * set the counters, families and limits by hand through core_of.
 */
#include "base/log.h"
#include "coaching/queue/coach.h"
#include "coaching/trigger.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

namespace coaching {
namespace {

using enum Priority;

// One row for each way in which the queue says no.
TEST(Offering, is_refused_with_a_reason) {
    // Builds a situation in which a line was already heard. It returns a function because the
    // Coach is made later, in the loop, and it captures the line by value because the argument is
    // a temporary that is gone by then.
    const auto played = [](const CoachingMessage& spoken) {
        return [spoken](Coach& coach) {
            EXPECT_TRUE(coach.offer(spoken));
            // Offering alone leaves the line waiting. Eight more seconds let it be spoken, so that
            // the cooldowns it starts and the facts it tells stand against the line of the row.
            coach.drive_until(coach.now + 8);
        };
    };
    // In the rows for known_already the first key makes the second needless although their names
    // differ; two of them leave the urgent line waiting, because that is enough to block. The
    // confidence row uses NaN since any ordering comparison with NaN is false, so a check of the
    // form "below the limit" would let it through.
    const struct {
        // Expected word for word as the last reason and in the log, so whoever renames a reason in
        // the queue has to change its row too.
        std::string reason;
        // Runs on a coach that is already driving, just before the line is offered, and may undo
        // what the loop has set.
        std::function<void(Coach&)> situation;
        CoachingMessage line;
    } cases[] = {
        {"no_text", [](Coach&) {}, line("")},
        {"no_text", [](Coach&) {}, {.key = "no.such.text"}},
        {"known_already",
         played({.key = "gapmgmt.close_push", .priority = high}),
         {.key = "gap.ahead_stable", .priority = high}},
        {"known_already",
         played({.key = "warmup.trans_ready_race", .priority = high}),
         {.key = "tire.optimal", .priority = high}},
        {"known_already",
         played({.key = "recovery.impact_first", .priority = high}),
         {.key = "mental.flow", .priority = high}},
        {"known_already",
         played({.key = "racepace.trend_declining", .priority = high}),
         {.key = "mental.flow", .priority = high}},
        {"known_already",
         played({.key = "incident.offtrack", .priority = high}),
         {.key = "recovery.offtrack_first", .priority = high}},
        {"known_already",
         [](Coach& c) { c.offer({.key = "pitwin.critical", .priority = critical}); },
         {.key = "fuel.impossible_now", .priority = high}},
        {"known_already",
         [](Coach& c) { c.offer({.key = "pitwin.mandatory_last_lap", .priority = critical}); },
         {.key = "radio.pit_call", .priority = high}},
        {"known_already",
         played({.key = "position.points_mid_attack", .priority = high}),
         {.key = "trackpos.marginal_points", .priority = high}},
        {"known_already",
         played({.key = "loop.practice.brake_later", .priority = high}),
         {.key = "weakness.coaching", .priority = high}},
        {"known_already",
         played({.key = "position.podium_final_defend", .priority = high}),
         {.key = "def.critical_reminder", .priority = high}},
        {"confidence",
         [](Coach&) {},
         {.priority = high, .text = "Maybe.", .confidence = std::numeric_limits<float>::quiet_NaN()}},
        {"dynamic_not_driving", [](Coach& c) { c.queue.situation.driving = false; },
         line("Sector one was fine.", medium, "sector_feedback")},
        {"dynamic_push_lap", [](Coach& c) { c.queue.situation.push_lap = true; },
         line("Sector one was fine.", medium, "sector_feedback")},
        {"dynamic_lap_cap",
         [](Coach& c) {
             // Takes the count up to the limit itself, so that the next line is the first one too
             // many, whatever number the limit has.
             core_of(c.queue).memory.dynamic_lines = core_of(c.queue).pacing.dynamic_lines_per_lap;
         },
         line("Sector one was fine.", medium, "sector_feedback")},
        {"wet_dry_reference", [](Coach& c) { c.queue.situation.wet = true; },
         line("Sector one was fine.", medium, "sector_feedback")},
        {"conditions_comparison", [](Coach& c) { c.queue.modes.surface = TrackSurface::damp; },
         line("Your best lap.", high, "pb")},
        {"conditions_comparison", [](Coach& c) { c.queue.modes.post_wet_hold = true; },
         line("Your best lap.", high, "pb")},
        {"conditions_fine_technique", [](Coach& c) { c.queue.modes.surface = TrackSurface::flooded; },
         line("Smoother.", high, "training")},
        {"damage_comparison", [](Coach& c) { c.queue.situation.damaged = true; },
         line("Your best lap.", high, "pb")},
        {"session_best_lap_comparison",
         [](Coach& c) { c.queue.situation.race_or_qualifying = true; },
         {.key = "brake.other", .priority = high, .category = "sector_feedback", .text = "Slower."}},
        {"session_best_lap_comparison",
         [](Coach& c) { c.queue.situation.race = c.queue.situation.race_or_qualifying = true; },
         {.priority = high, .trigger = Trigger::lap_time, .category = "lap_completion", .text = "2:20."}},
        {"session_ended", [](Coach& c) { c.queue.close_after_session(); }, line("Push.", high)},
        {"pit_lane_non_race", [](Coach& c) { c.queue.situation.in_pits = true; }, line("Push.", high)},
        {"super_category_cooldown", played(line("Rear left is hot.", high, "brake_temp_warning")),
         line("Pads are worn.", high, "brake_wear_info")},
        {"category_cooldown", played(line("It rains.", high, "weather")),
         line("It rains more.", high, "weather")},
        {"corner_cooldown",
         played({.priority = high, .category = "a", .corner_label = "Eau Rouge", .text = "Brake later."}),
         {.priority = high, .category = "b", .corner_label = "Eau Rouge", .text = "Turn earlier."}},
        {"category_lap_gap",
         [&](Coach& c) {
             // Heard on lap 3 and offered again on lap 4: for this category one lap in between is
             // too few.
             c.queue.set_lap(3);
             played({.priority = high, .category = "wind:T5", .text = "Gusts."})(c);
             c.queue.set_lap(4);
         },
         {.priority = high, .category = "wind:T5", .text = "Gusts."}},
        {"corner_shared_cooldown",
         [&](Coach& c) {
             // The subjects differ, but T5 and corner_T5 count as the same place. Some 48 seconds
             // after the first offer, eight in played and forty below, the corner is still closed
             // to the second subject.
             played({.priority = high, .category = "wind:T5", .text = "Gusts."})(c);
             c.drive_until(c.now + 40);
         },
         {.priority = high, .category = "dust:corner_T5", .text = "Dust."}},
        {"rate_limit", [](Coach& c) { core_of(c.queue).pacing.rate_limit = 0; }, line("Push.", high)},
        {"rate_limit_speech", [](Coach& c) { core_of(c.queue).pacing.speech_limit_s = 0; },
         line("Push.", high)},
        {"level_rate_cap", [](Coach& c) { core_of(c.queue).pacing.per_level_caps[1] = 0; },
         line("Push.", high)},
    };
    for (const auto& [reason, situation, refused] : cases) {
        SCOPED_TRACE(reason);
        // A new log and a new coach for each row keep the cooldowns and reasons of one row out of
        // the next.
        const LogCapture log;
        Coach coach;
        // The rows depart from a car that drives and whose frame is of this very moment. This has
        // to come before the situation, because one row switches driving off again.
        coach.queue.situation.driving = true;
        coach.queue.situation.frame_at = coach.now;
        situation(coach);
        CoachingMessage critical = refused;
        critical.priority = Priority::critical;
        EXPECT_FALSE(coach.offer(refused));
        EXPECT_EQ(coach.last_reason(), reason);
        // The brackets make the match exact: "rate_limit" alone would also be found in
        // "rate_limit_speech".
        EXPECT_NE(coach.log_text().find("(" + reason + ")"), std::string::npos);
    }
}

// Compares the speech time that the queue books for one key in six languages. If longer words were
// booked with more seconds, they would use up the speech limit sooner and the driver would hear
// fewer lines.
TEST(Offering, a_minute_holds_as_many_lines_in_a_language_of_long_words) {
    const auto speech_in = [](const std::string& language) {
        Coach coach;
        coach.texts.set_language(language);
        coach.offer({.key = "weather.rain_start_heavy", .priority = high});
        coach.drive_until(coach.now + 8);
        const auto& started = core_of(coach.queue).memory.started;
        // Zero stands for a line that was not begun, and front() must not be called on an empty
        // list.
        return started.empty() ? 0 : started.front().speech_s;
    };
    const double english = speech_in("en-us");
    // English is the yardstick for the others, so it must really have been spoken.
    EXPECT_GT(english, 0);
    for (const std::string language : {"de", "es", "fr", "it", "pt"})
        EXPECT_LE(speech_in(language), english) << language;
}

// The pit call is taken first and still waits when the other two come. It makes the attack for
// points needless, but a lost place is news of its own.
TEST(Offering, tells_a_place_that_is_lost_on_the_way_into_the_pits) {
    Coach coach;
    coach.queue.situation.driving = true;
    coach.queue.situation.frame_at = coach.now;
    EXPECT_TRUE(coach.offer({.key = "radio.pit_call", .priority = high}));
    EXPECT_FALSE(coach.offer({.key = "position.points_mid_attack", .priority = high}));
    EXPECT_TRUE(coach.offer({.key = "position.single_loss", .priority = high}));
}

TEST(Offering, tells_every_place_that_is_lost_in_a_fight) {
    Coach coach;
    coach.queue.set_lap(3);
    // Three strategy lines in memory leave no turn for another medium line, as the first offer
    // shows.
    core_of(coach.queue).memory.families.assign(3, Family::strategy);
    CoachingMessage lost = line("Down to P3.", medium, "level6_comms");
    EXPECT_FALSE(coach.offer(lost));
    // Nothing else in the message changes, so it is the trigger that lifts the rule and not the
    // category or the words.
    lost.trigger = Trigger::radio_position;
    EXPECT_TRUE(coach.offer(lost));
}

TEST(Offering, advice_under_a_blue_flag_needs_no_turn) {
    Coach coach;
    coach.queue.set_lap(3);
    // The same crowded memory as in the test before. Neither line has a trigger here, so the
    // category alone decides.
    core_of(coach.queue).memory.families.assign(3, Family::strategy);
    EXPECT_FALSE(coach.offer(line("Save fuel.", medium, "level6_fuel_strategy")));
    EXPECT_TRUE(coach.offer(line("Let them by on the next straight.", medium, "level6_blue_flag")));
}

TEST(Offering, what_he_has_asked_for_is_confirmed_however_much_was_said) {
    Coach coach;
    // With both limits at zero an ordinary high line can't pass; index 1 is the cap that high
    // lines are held to. The first offer proves that the limits bite before the trigger is set.
    core_of(coach.queue).pacing.rate_limit = core_of(coach.queue).pacing.per_level_caps[1] = 0;
    CoachingMessage noted = line("Traction control one step up. Noted.", high, "setup");
    EXPECT_FALSE(coach.offer(noted));
    noted.trigger = Trigger::requested;
    for (int step = 0; step < 6; ++step) {  // he asks for another one every few seconds
        // The same words come six times, eight seconds apart, so a request also has to get past
        // whatever holds back repeated lines.
        EXPECT_TRUE(coach.offer(noted)) << step;
        EXPECT_EQ(coach.drive_until(coach.now + 8), std::vector{noted.text}) << step;
    }
}

// What waits may be dropped before its turn: only what he has heard is known.
TEST(Offering, a_fact_is_known_when_it_was_told) {
    Coach coach;
    coach.offer({.key = "fuel.critical_pit", .priority = critical});
    // The fuel line only waits, yet it already blocks the pit call, while is_known still says no:
    // an offer is also held against what waits.
    EXPECT_FALSE(coach.offer({.key = "radio.pit_call", .priority = high}));
    EXPECT_FALSE(coach.queue.is_known({.key = "radio.pit_call"}, coach.now));
    coach.drive_until(coach.now + 8);
    EXPECT_TRUE(coach.queue.is_known({.key = "radio.pit_call"}, coach.now));
    EXPECT_FALSE(coach.offer({.key = "fuel.marginal", .priority = high})) << "he is on his way in";
    // Refusing a line must not mark its fact as told.
    EXPECT_FALSE(coach.queue.is_known({.key = "fuel.marginal"}, coach.now));
}

TEST(Offering, another_car_is_news_also_behind_a_gap) {
    Coach coach;
    coach.queue.see({.car_ahead = 7});
    coach.offer({.key = "gap.ahead_stable"});
    coach.drive_until(coach.now + 8);
    // The first entry spells out its type because bare braces give the compiler nothing to deduce
    // it from. The queue has to remember car 7 through the frames without a car: 7, none, 7 is no
    // news, but 7, none, 8 is another car.
    for (const auto& [car, is_known] : {std::pair{std::optional(7), true},
                                        {std::nullopt, true},
                                        {7, true},
                                        {std::nullopt, true},
                                        {8, false}}) {
        coach.queue.see({.car_ahead = car});
        // The key differs from the one that was told, since both speak of the gap to the car
        // ahead.
        EXPECT_EQ(coach.queue.is_known({.key = "gap.ahead_very_close"}, coach.now), is_known);
    }
}

TEST(Offering, what_waits_makes_nothing_needless_that_is_more_urgent) {
    Coach coach;
    coach.offer({.key = "recovery.invalid_first", .priority = medium});
    EXPECT_TRUE(coach.offer({.key = "risk.track_limits", .priority = high}));
    // The other way round it does block: once the high line waits, the medium one is needless.
    EXPECT_FALSE(coach.offer({.key = "recovery.invalid_first", .priority = medium}));
}

// The pit wall's last call is as important as its first, and so is the tenth blue flag. Who only chats has
// said enough.
TEST(Offering, a_race_engineer_who_has_said_much_is_still_heard) {
    const auto heard_of_ten = [](const char* category) {
        Coach coach;
        int heard = 0;
        for (int call = 1; call <= 10; ++call) {
            // An accepted offer adds one. The number in the text makes each call a new sentence,
            // so a refusal can't come from repeated words.
            heard += coach.offer(line(fmt::format("Call {}.", call), high, category));
            coach.drive_until(coach.now + 60);
        }
        return heard;
    };
    // One of these has a suffix behind a colon and must be treated like the category in front of
    // it.
    for (const char* category :
         {"level6_comms", "level6_blue_flag", "level6_pit_window", "level6_fuel_strategy",
          "level6_safety_car", "level6_formation_restart", "level6_formation_restart:launch",
          "level6_weather_strategy", "fuel_management", "race_awareness:position", "weather"})
        EXPECT_EQ(heard_of_ten(category), 10) << category;
    for (const char* category : {"level6_drs_p2p", "level6_competitor_intel", "race_craft", "gap_analysis"})
        EXPECT_EQ(heard_of_ten(category), 6) << category;
}

TEST(Offering, takes_the_lap_time_after_a_lap_with_many_lines) {
    Coach coach;
    coach.queue.situation.driving = true;
    coach.queue.situation.frame_at = coach.now;
    coach.queue.situation.lap_has_ended = true;
    coach.queue.set_lap(2);
    // Nine dynamic lines and three corner lines would stand against a line about a sector. The lap
    // time has to pass nevertheless, even at low priority.
    core_of(coach.queue).memory.dynamic_lines = 9;
    core_of(coach.queue).memory.families.assign(3, Family::corner);  // its sectors
    EXPECT_TRUE(coach.offer(
        {.priority = low, .trigger = Trigger::lap_time, .category = "lap_completion", .text = "2:29.2."}));
}

TEST(Offering, tells_a_qualifying_lap_though_the_next_one_has_begun) {
    Coach coach;
    // A push lap silences sector feedback, as the table above shows, but not the time of the lap
    // that has just ended.
    coach.queue.situation.driving = coach.queue.situation.push_lap = true;
    coach.queue.situation.frame_at = coach.now;
    EXPECT_TRUE(coach.offer(
        {.priority = low, .trigger = Trigger::lap_time, .category = "lap_completion", .text = "2:29.2."}));
}

TEST(Offering, tells_each_qualifying_lap_however_many_there_are) {
    Coach coach;
    // Race stays unset on purpose: when it is set as well, a lap time is refused as a
    // session_best_lap_comparison.
    coach.queue.situation.driving = coach.queue.situation.race_or_qualifying = true;
    coach.queue.situation.lap_has_ended = true;
    for (int lap = 0; lap < 8; ++lap) {
        // The clock moves on by 90 seconds a round, so the frame has to be renewed or the
        // situation would be an old one.
        coach.queue.situation.frame_at = coach.now;
        core_of(coach.queue).memory.dynamic_lines = 0;
        EXPECT_TRUE(coach.offer(
            {.trigger = Trigger::lap_time, .category = "lap_completion", .text = "2:29.2, 0.4 seconds off."}))
            << coach.last_reason();
        EXPECT_EQ(coach.drive_until(coach.now + 90).size(), 1U);
    }
}

}
}
