/*
 * Pins down what the queue derives from a line's key, category, trigger and priority: its
 * fingerprint, its level, its class and how long it may wait. The tables pair near neighbours, so
 * that a changed rule shows up as one wrong row.
 */
#include "coaching/queue/categories.h"

#include "coaching/trigger.h"

#include <gtest/gtest.h>

namespace coaching {
namespace {

// Case and outer blanks do not count. The database side is signed, so a fingerprint above the
// signed range appears there as a negative number, and a different hash would no longer match the
// stored ones.
TEST(Line, has_the_fingerprint_that_the_database_holds) {
    EXPECT_EQ(fingerprint("abc"), 17224545590736200989U);
    EXPECT_EQ(fingerprint(" ABC\n"), fingerprint("abc"));
    EXPECT_EQ(static_cast<std::int64_t>(fingerprint("weather.rain_start_light")), -4267595508888493708);
}

// A row of its own goes before the beginning of the name: level2_gears is 1, while level6_anything
// takes its 6 from the prefix. The two functions may differ, as for race_awareness:gap with 1 and
// 5.
TEST(Categories, have_the_level_of_their_row_or_their_beginning) {
    const struct {
        std::string_view category;
        int of_tips, of_limits;
    } cases[] = {
        {"loop_feedback:t5:L0", 2, 2},
        {"loop_feedback:Lx:L3", 3, 3},
        {"loop_action:L9", 2, 2},
        {"loop_summary", 2, 2},
        {"brake_analysis:extra", 1, 1},
        {"level2_trail_braking_summary", 2, 2},
        {"level2_gears", 1, 1},
        {"level6_anything", 6, 6},
        {"level3_anything", 3, 3},
        {"flow_state", 5, 5},
        {"race_awareness:gap", 1, 5},
        {"race_awareness:final_lap", 1, 6},
        {"race_awareness:track_limits", 1, 2},
        {"unknown", 1, 1},
        {"gears:T5", 2, 2},
    };
    for (const auto& [category, of_tips, of_limits] : cases) {
        EXPECT_EQ(message_key_level(category), of_tips) << category;
        if (category.starts_with("loop_")) continue;  // such a line says its own level
        EXPECT_EQ(level_of({.category = std::string(category)}), of_limits) << category;
    }
}

// The trigger can overrule the category: a weakness counts as one in normal running but is exempt
// in a session review, and a personal best is exempt although other lap times are not.
TEST(Categories, say_who_a_line_belongs_to) {
    const struct {
        std::string key;
        Trigger trigger;
        std::string category;
        LineClass line_class;
    } cases[] = {
        {"weakness.corner", {}, "weakness", LineClass::weakness},
        {"weakness.corner", Trigger::session_review, "weakness", LineClass::exempt},
        {"milestone.laps", Trigger::celebration, "milestone", LineClass::improvement},
        {"lap.pb_other", Trigger::lap_personal_best, "lap_completion", LineClass::exempt},
        {"lap.time", {}, "lap_completion", LineClass::lap_completion},
        {"mental.tilt", Trigger::tilt, "mental_coaching", LineClass::exempt},
        {"mental.flow", {}, "mental_coaching", LineClass::mental},
        {"loop.action.no_coast", {}, "loop_action:L2", LineClass::exempt},
        {"weather.rain_start_light", {}, "weather", LineClass::exempt},
    };
    for (const auto& [key, trigger, category, own] : cases)
        EXPECT_EQ(line_class({.key = key, .trigger = trigger, .category = category}), own) << key;
}

// The same category waits 30 seconds with the position_change trigger, 5 without it and 20 when
// critical. An empty value, as for weather, means that the category sets no limit.
TEST(Categories, let_calls_on_the_moment_wait_only_briefly) {
    const struct {
        Trigger trigger;
        std::string category;
        Priority priority;
        std::optional<double> seconds;
    } cases[] = {
        {Trigger::position_change, "position_strategy", Priority::medium, 30},
        {{}, "position_strategy", Priority::medium, 5},
        {{}, "position_strategy", Priority::critical, 20},
        {{}, "race_awareness:gap", Priority::medium, 5},
        {{}, "race_awareness:final_lap", Priority::medium, 30},
        {Trigger::radio_gap, "level6_comms", Priority::medium, 5},
        {{}, "level6_pit_window", Priority::critical, 30},
        {{}, "lap_summary", Priority::low, 20},
        {{}, "weather", Priority::high, std::nullopt},
    };
    for (const auto& [trigger, category, priority, seconds] : cases)
        EXPECT_EQ(category_ttl_seconds({.priority = priority, .trigger = trigger, .category = category}),
                  seconds)
            << category;
}

}
}
