/*
 * Holds a row for each action that a driver can practise, and answers from it which text keys an
 * action has, which rule for wet tracks a text falls under and whether the settings allow the
 * action. A row is found by the action's number, so the table and LoopAction must stay in step.
 * Parsing builds the keys again and compares them, so reading and writing share one spelling.
 */
#include "coaching/segments/action_table.h"

#include "base/row_for.h"
#include "settings/sections/coaching.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>

namespace coaching {
namespace {

using enum ActionPhase;
using enum FaultKind;
using enum WetRule;

// Gives the last field of a row a readable name; rows that leave it out are not bolder.
constexpr bool bolder = true;

// In the order of LoopAction, since row_of() takes the enum's value as the index: a row moved here
// alone would give actions the names, levels and switches of their neighbours. A row too many does
// not compile, but one too few leaves an empty row at the end.
constexpr std::array<ActionRow, loop_actions> rows{{
    {"carry_speed", 3, "level3_apex", apex, "", {}, fine, bolder},
    {"brake_earlier", 1, "brake_analysis", braking, "", braked_late},
    {"brake_later", 1, "brake_analysis", braking, "", {}, fine, bolder},
    {"release_earlier", 1, "brake_analysis", braking, "", {}, fine, bolder},
    {"brake_into_turn_in", 1, "basic_technique", braking, "worse_dead_zone", {}, pedal},
    {"brake_before_lock", 2, "level2_trail_braking", braking, "worse_brake_turned_in", {}, pedal},
    {"brake_then_turn", 2, "level2_trail_braking", braking, "worse_brake_and_turn"},
    {"release_slower", 1, "basic_technique", braking, "worse_dropped_brake", {}, pedal},
    {"release_one_motion", 1, "basic_technique", braking, "worse_stepped_release", {}, pedal},
    {"no_coast", 1, "basic_technique", braking, "worse_coasted", {}, pedal},
    {"pick_a_pedal", 1, "basic_technique", braking, "worse_hovered", {}, pedal},
    {"throttle_to_brake", 1, "basic_technique", braking, "worse_lifted_early", {}, pedal},
    {"gear_lower", 2, "level2_gears", apex, "worse_too_slow_gear"},
    {"gear_higher", 2, "level2_gears", apex, ""},
    {"upshift_sooner", 2, "level2_gears", exit, "worse_late_upshift"},
    {"no_lift_mid_corner", 2, "level2_lift_off", apex, "worse_lifted_mid_corner", lifted, slide, bolder},
    {"lift_gently", 2, "level2_lift_off", apex, "worse_snap_lift", lifted, slide},
    {"throttle_progressive", 1, "basic_technique", exit, "worse_throttle_spike", early_throttle},
    {"part_throttle_till_straight", 2, "level2_throttle", exit, "worse_wheelspin"},
    {"throttle_one_press", 2, "level2_throttle", exit, "worse_jerky_throttle"},
    {"full_throttle_sooner", 1, "basic_technique", exit, "worse_hesitated", slow_exit},
    {"throttle_earlier", 2, "level2_throttle", exit, "worse_throttle_late", slow_exit, fine, bolder},
    {"no_steer_on_power", 2, "level2_throttle", exit, "worse_steer_on_power", early_throttle, pedal},
    {"unwind_on_throttle", 2, "level2_throttle", exit, "worse_held_lock", {}, pedal},
    {"one_steering_input", 2, "level2_steering", entry, "worse_steering_corrections", corrections},
    {"keep_boost", 2, "level2_throttle", exit, "worse_turbo_lag"},
    {"kerb_less_apex", 2, "level2_curb_usage", apex, "worse_kerb_hit_hard"},
    {"kerb_less_exit", 2, "level2_curb_usage", exit, "worse_kerb_hit_hard"},
    {"kerb_softer", 2, "level2_curb_usage", apex, "worse_kerb_hit_hard"},
    {"kerb_off_wet", 2, "level2_curb_usage", apex, "worse_kerb_wet"},
    {"kerb_more_apex", 2, "level2_curb_usage", apex, "worse_kerb_skipped"},
    {"kerb_more_exit", 2, "level2_curb_usage", exit, "worse_kerb_skipped"},
    {"line_wider_exit", 3, "level3_racing_line", exit, "worse_tight_exit", slow_exit},
    {"line_wider_entry", 3, "level3_racing_line", entry, "", missed_apex},
    {"lift_not_brake", 2, "level2_coasting", braking, "worse_braked_for_lift", {}, pedal, bolder},
    {"apex_gear", 2, "level2_gears", apex, "worse_apex_gear"},
    {"line_tighter_apex", 3, "level3_racing_line", apex, "worse_wide_apex", missed_apex},
    {"line_further_entry", 3, "level3_racing_line", entry, "worse_line_entry", missed_apex},
    {"line_further_apex", 3, "level3_racing_line", apex, "worse_line_apex", missed_apex},
    {"line_further_exit", 3, "level3_racing_line", exit, "worse_line_exit", slow_exit},
    {"upshift_later", 2, "level2_gears", exit, "worse_early_upshift"},
}};

// A level that is off as a whole silences its lines, but ends no practice.
bool level_category_enabled(const settings::CoachingConfig& config, int level, std::string_view category) {
    const auto own = config.levels.find(std::to_string(level));
    // A level that the settings do not mention counts as enabled, and so does a category that is
    // missing from its list: only an entry that is there and false says no.
    if (own == config.levels.end() || !own->second.enabled) return true;
    return std::ranges::none_of(own->second.categories, [&](const auto& choice) {
        return choice.first == category && !choice.second;
    });
}

}

std::span<const ActionRow> action_rows() { return rows; }

bool has_side(LoopAction action) {
    // Relies on the enum's order: the three line_further actions must stay next to each other,
    // with no action between them that has no side.
    return action >= LoopAction::line_further_entry && action <= LoopAction::line_further_exit;
}

bool is_apex_gear(LoopAction action) {
    return action == LoopAction::gear_lower || action == LoopAction::gear_higher
           || action == LoopAction::apex_gear;
}

bool is_gear_choice(LoopAction action) { return is_apex_gear(action) || action == LoopAction::upshift_later; }

std::string loop_key(std::string_view form, LoopAction action) {
    return fmt::format("loop.{}.{}", form, row_of(action).name);
}

std::string_view loop_form(std::string_view key) {
    constexpr std::string_view loop = "loop.";
    if (!key.starts_with(loop)) return {};
    key.remove_prefix(loop.size());
    // Of "loop.why.brake_later" the rest is "why.brake_later" by now, and the cut at the dot gives
    // "why". Without another dot the whole rest is returned. The result points into the caller's
    // text and must not outlive it.
    return key.substr(0, key.find('.'));
}

bool falls_under(WetRule rule, std::string_view key) {
    // Keeps what follows the last dot. Without a dot, rfind() gives npos and adding 1 wraps round
    // to 0, so the key stays whole.
    key.remove_prefix(key.rfind('.') + 1);
    // Either text of a row will do: "loop.feedback.worse_dropped_brake" matches the worse text of
    // release_slower and so falls under pedal. Where rows share such a text, one of them with this
    // rule is enough.
    return std::ranges::any_of(
        rows, [&](const ActionRow& row) { return row.wet == rule && (key == row.name || key == row.worse); });
}

std::string loop_action_key_sided(const Advice& advice) {
    const std::string key = loop_key("action", advice.action);
    return advice.side ? fmt::format("{}_{}", key, side_name(*advice.side)) : key;
}

std::optional<Advice> parse_loop_action_key(std::string_view key) {
    constexpr std::array<std::optional<LineSide>, 3> sides{std::nullopt, LineSide::left, LineSide::right};
    // Tries each action without a side, then with left and right, until the key built from it
    // equals the one given.
    for (std::size_t number = 0; number < loop_actions; ++number)
        for (const std::optional<LineSide>& side : sides) {
            const Advice advice{static_cast<LoopAction>(number), side};
            // An action that has sides must come with one, and the others without:
            // "loop.action.line_further_entry" and "loop.action.no_coast_left" both give nothing.
            if (has_side(advice.action) == side.has_value() && !is_gear_choice(advice.action)
                && loop_action_key_sided(advice) == key)
                return advice;
        }
    return std::nullopt;
}

bool wants_feedback_after_corner(const settings::CoachingConfig& config) {
    return level_category_enabled(config, 3, "level3_corner_entry");
}

bool focus_kind_enabled(const settings::CoachingConfig& config, LoopAction action) {
    // In the order of ActionPhase; braking and entry share a switch.
    constexpr std::array<std::string_view, 4> of_phase{"level3_entry", "level3_entry", "level3_apex",
                                                       "level3_exit"};
    const ActionRow& row = row_of(action);
    // Both switches must allow it: brake_later needs brake_analysis on level 1 and, as its phase
    // is braking, level3_entry on level 3. If level 3 is off as a whole, the second test passes.
    return level_category_enabled(config, row.level, row.module)
           && level_category_enabled(config, 3, row_for(of_phase, row.phase));
}

}
