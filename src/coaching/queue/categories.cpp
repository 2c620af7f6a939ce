#include "coaching/queue/categories.h"

#include "base/numbers.h"
#include "base/row_for.h"
#include "base/text.h"
#include "coaching/queue/triggers.h"

#include <algorithm>

namespace coaching {

namespace {

using enum Mark;

constexpr void set(Category& row, LineClass value) { row.line_class = value; }
constexpr void set(Category& row, Family value) { row.family = value; }
constexpr void set(Category& row, SharedCooldown value) { row.shared_cooldown = value; }
constexpr void set(Category& row, CategoryCooldown value) { row.cooldown = value; }
constexpr void set(Category& row, Lifetime value) { row.lifetime = value; }
constexpr void set(Category& row, Topic value) { row.topic = value; }
constexpr void set(Category& row, Mark value) { row.marks = value; }

constexpr Category category(std::string_view name, int level, auto... properties) {
    Category row{.name = name, .level = level};
    (set(row, properties), ...);
    return row;
}

constexpr Category race_engineer(std::string_view name, auto... properties) {
    return category(name, 6, Family::strategy, SharedCooldown::race_engineer, Lifetime{30}, Topic::strategy,
                    properties...);
}

constexpr std::array categories{
    // The lap and its corners
    category("sector_feedback", 1, LineClass::sector_feedback, Family::corner, Lifetime{25}, Topic::laps,
             dry_reference | session_best | race_lap_time | crowding),
    // At the line the time of the lap says more.
    category("sector_feedback:S3", 1, LineClass::sector_feedback, Family::corner, Lifetime{2}, Topic::laps,
             dry_reference | session_best | race_lap_time | crowding),
    category("lap_completion", 1, LineClass::lap_completion, Family::corner, Lifetime{25}, Topic::laps,
             comparison | session_best | race_lap_time | crowding),
    // ... and a moment later he is on it anyway.
    category("lap_completion:out_lap", 1, LineClass::lap_completion, Family::corner, Lifetime{3}, Topic::laps,
             comparison | session_best | race_lap_time | crowding),
    category("lap_summary", 3, LineClass::apex_hits, Lifetime{20}, Topic::laps, comparison),
    category("optimal", 5, LineClass::optimal_lap, Lifetime{25}, Topic::laps,
             comparison | session_best | race_lap_time),
    category("pb", 1, comparison),
    category("slip_map", 3, in_corner),
    category("wet_corner", 3, in_corner),
    category("track_limits", 2, Family::technique),
    // Evidence for the corner coach: the queue sees no line of these, but lists of old tips hold some.
    category("corner_entry", 3),
    category("corner_apex", 3),
    category("corner_exit", 3),
    category("apex_speed", 3),
    category("corner_complex", 3),
    category("racing_line", 3),
    category("apex_hit_rate", 3),
    category("apex_hit_rate_summary", 3),
    category("post_corner_summary", 3),
    category("predictive_corner", 3),
    category("predictive_instruction", 3),
    category("corner_approach", 3),
    category("corner_linking", 3),
    category("level3_*", 3),
    category("trail_braking", 2),
    category("level2_trail_braking*", 2),
    category("throttle", 2),
    category("throttle_summary", 2),
    category("throttle_analysis", 2),
    category("steering", 2),
    category("steering_smoothness", 2),
    category("coasting", 2),
    category("coasting_detector", 2),
    category("gears", 2),
    category("gear_selection", 2),
    category("lift_off_oversteer", 2),
    category("level2_lift_off_oversteer", 2),
    category("weight_transfer", 2),
    category("level2_weight_transfer", 2),
    category("curb_usage", 2),
    category("level2_curb_usage", 2),
    category("curb_usage_summary", 2),
    category("car_control", 2),
    category("brake_analysis", 1),
    category("brake_release", 1),
    category("technique_feedback", 1),
    // The car
    category("level4_grip", 4, LineClass::grip, Family::dynamics, CategoryCooldown{90},
             technique | tagged | dry_reference | session_best),
    category("level4_tire_pressure", 4, Family::dynamics, SharedCooldown::setup),
    category("level4_tire_balance", 4, Family::dynamics),
    category("level4_suspension", 4, Family::dynamics),
    category("level4_*", 4),
    category("tire_management", 1, Lifetime{25}),
    category("tire_warmup", 5, Family::strategy, Lifetime{25}, Topic::strategy, always_news),
    category("fuel_management", 1, Family::strategy, Topic::strategy, always_news),
    category("brake_temp_cold", 4, Family::dynamics, SharedCooldown::brake_health),
    category("brake_temp_optimal", 4, Family::dynamics, SharedCooldown::brake_health),
    category("brake_temp_warning", 4, Family::dynamics, SharedCooldown::brake_health, one_state),
    category("brake_temp_critical", 4, Family::dynamics, SharedCooldown::brake_health),
    category("brake_temp_hot", 4),
    category("brake_wear_info", 4, Family::dynamics, SharedCooldown::brake_health),
    category("brake_wear_warning", 4, Family::dynamics, SharedCooldown::brake_health),
    category("brake_wear_critical", 4, Family::dynamics, SharedCooldown::brake_health),
    category("brake_wear_half", 4),
    category("brake_wear_low", 4),
    category("brake_bias", 4),
    category("brake_bias_suggestion", 4),
    category("brake_bias_critical", 4),
    category("brake_bias_lap_summary", 4),
    category("electronics", 4),
    category("suspension", 4),
    category("tire_balance", 4),
    category("tire_pressure", 4),
    category("physics_analysis", 4),
    category("tc_recommender", 4),
    // Its setup
    category("setup_engineer", 4, SharedCooldown::setup),
    category("setup_export_notification", 4, SharedCooldown::setup_notification, Lifetime{60}),
    category("setup_auto_apply_notification", 4, SharedCooldown::setup_notification),
    category("setup_evolution_notification", 4, SharedCooldown::setup_notification),
    // The driver over many laps
    category("consistency", 5, LineClass::consistency, Lifetime{25}, Family::strategy, CategoryCooldown{45},
             Topic::strategy, race_lap_time),
    category("differential", 5, LineClass::differential, Lifetime{25}, Family::strategy, CategoryCooldown{60},
             Topic::strategy, comparison | session_best),
    category("improvement", 5, LineClass::improvement, Lifetime{25}, Family::strategy, CategoryCooldown{45},
             Topic::strategy, comparison | session_best),
    category("celebration", 1, LineClass::improvement),
    category("milestone", 1, LineClass::improvement),
    category("weakness", 5, LineClass::weakness, Lifetime{25}, Family::strategy, Topic::strategy, fine),
    category("level5_flow_state", 5, LineClass::flow_state, Lifetime{25}, Family::strategy,
             CategoryCooldown{45}, Topic::strategy),
    category("mental_coaching", 5, LineClass::mental, Topic::mental),
    category("wet_pace", 5, LineClass::grip, Lifetime{25}),
    category("mistake_recovery", 5),
    category("session_start_warning", 5),
    category("flow_state", 5),
    category("improvement_tracker", 5),
    category("optimal_lap", 5),
    category("training_plan", 5),
    category("weakness_analyzer", 5),
    category("level5_*", 5),
    // The race
    category("gap_analysis", 5, Lifetime{5, 20}, Topic::strategy),
    category("position_strategy", 5, Lifetime{5, 20}, Topic::strategy),
    category("race_craft", 5, Lifetime{5, 20}),
    category("dirty_air", 5, Lifetime{5, 20}),
    category("defensive_line", 5),
    category("race_awareness", 1, Lifetime{30, 20}, Topic::strategy),
    category("race_awareness:gap", 5, Lifetime{5, 20}, Topic::strategy),
    category("race_awareness:position", 5, Lifetime{30, 20}, Topic::strategy, always_news),
    category("race_awareness:final_lap", 6, Family::strategy, SharedCooldown::race_engineer, Lifetime{30, 20},
             Topic::strategy),
    category("race_awareness:track_limits", 2, Lifetime{30, 20}, Topic::strategy),
    race_engineer("post_incident"),
    race_engineer("tire_compound"),
    category("level6_gap_management", 6, Family::strategy, SharedCooldown::race_engineer, Lifetime{5, 20},
             Topic::strategy),
    category("level6_track_position", 6, Family::strategy, SharedCooldown::race_engineer, Lifetime{5, 20},
             Topic::strategy),
    category("level6_comms", 6, Family::strategy, SharedCooldown::race_engineer, Lifetime{30, 20},
             Topic::strategy, always_news),
    // Where to let the other one by is of use a few seconds behind the flag, whoever else has spoken.
    category("level6_blue_flag", 6, CategoryCooldown{12}, Lifetime{10}, Topic::strategy, always_news),
    // The fourth stop, safety car or shower of a long race asks as much of him as the first.
    race_engineer("level6_pit_window", always_news),
    race_engineer("level6_fuel_strategy", always_news),
    race_engineer("level6_safety_car", always_news),
    race_engineer("level6_formation_restart", always_news),
    race_engineer("level6_weather_strategy", always_news),
    // Cold tires and the start: on the grid there is time for both.
    category("level6_formation_restart:launch", 6, Family::strategy, Lifetime{30}, Topic::strategy,
             always_news),
    race_engineer("level6_*"),
    category("traffic_hold", 1),
    category("race_result", 1),
    // The road
    category("weather", 1, always_news),
    category("conditions_mode", 1),
    category("track_condition", 1),
    category("setup", 1),
    // The session begins: what the driver is to work on comes behind the greeting, however long that is.
    category("tev_intro", 1),
    category("session_warning", 1),
    category("session_intro", 1, Lifetime{60}),
    category("training", 5, Lifetime{60}, Family::strategy, Topic::strategy, fine),
    category("in_lap", 1),
    category("performance", 1),  // of the computer
    // The segment loop
    category("loop_*", 2),
};

constexpr Category unknown_category{};

const Category* find_row(std::string_view name) {
    const auto found = std::ranges::find(categories, name, &Category::name);
    return found == categories.end() ? nullptr : &*found;
}

const Category* find_beginning(std::string_view name) {
    const auto found = std::ranges::find_if(categories, [&](const Category& row) {
        return row.name.ends_with('*') && name.starts_with(row.name.substr(0, row.name.size() - 1));
    });
    return found == categories.end() ? nullptr : &*found;
}

}

constexpr std::array<ModulePage, 12> module_pages{{
    {1, "sector_feedback"},
    {1, "lap_completion"},
    {3, "level3_apex_hit"},
    {4, "level4_grip"},
    {5, "level5_consistency"},
    {5, "level5_differential"},
    {5, "level5_improvement"},
    {5, "level5_optimal"},
    {5, "level5_weakness"},
    {5, "level5_flow_state"},
    {5, "mental_coaching"},
    {5, "level5_mistake_recovery"},
}};

LineClass line_class(const CoachingMessage& line) {
    return trigger_row(line.trigger).line_class.value_or(category_row(line.category).line_class);
}

std::string_view name_of(Family family) {
    constexpr std::array<std::string_view, 5> names{"other", "corner", "technique", "dynamics", "strategy"};
    return row_for(names, family);
}
std::string_view name_of(SharedCooldown family) {
    constexpr std::array<std::string_view, 5> names{"none", "setup_notification", "setup", "brake_health",
                                                    "race_engineer"};
    return row_for(names, family);
}

std::string_view category_proper(std::string_view category) { return category.substr(0, category.find(':')); }

std::string_view category_tag(std::string_view category) {
    const std::size_t colon = category.find(':');
    return colon == std::string_view::npos ? std::string_view{} : category.substr(colon + 1);
}

const Category& category_row(std::string_view category) {
    if (const Category* row = find_row(category)) return *row;
    const std::string_view proper = category_proper(category);
    if (const Category* row = find_row(proper)) return *row;
    if (const Category* row = find_beginning(proper)) return *row;
    return unknown_category;
}

bool is_lap_gap_category(std::string_view category) {
    const Category& row = category_row(category);
    const std::string_view tag = category_tag(category);
    return !tag.empty() && !row.is(Mark::in_corner)
           && (row.is(Mark::technique) || tag.starts_with('T') || tag.starts_with("corner"));
}

std::string_view shared_corner_key(std::string_view category) {
    if (!is_lap_gap_category(category)) return {};
    const std::string_view tag = category_tag(category);
    for (const std::string_view beginning : {"corner_T", "corner", "T", "t"})
        if (tag.starts_with(beginning)) return tag.substr(beginning.size());
    return tag;
}

int level_of(const CoachingMessage& line) {
    const int own = line.segment_loop ? line.segment_loop->level : 0;
    return own > 0 ? own : category_row(line.category).level;
}

int message_key_level(std::string_view category) {
    if (category.starts_with("race_awareness:")) category = category_proper(category);
    if (!category.starts_with("loop_")) return category_row(category).level;
    // A line of the segment loop had its own: "loop_feedback:T4:L3"
    for (const std::string_view piece : split(category, ':')) {
        if (!piece.starts_with('L')) continue;
        if (const auto level = number_from<int>(piece.substr(1)))
            return *level >= 1 && *level <= 6 ? *level : 2;
    }
    return category_row(category).level;
}

std::optional<double> category_ttl_seconds(const CoachingMessage& line) {
    const Category& row = category_row(line.category);
    if (line.priority == Priority::critical && row.lifetime.seconds > 0) return row.lifetime.critical_seconds;
    if (const double seconds = trigger_row(line.trigger).lifetime_s; seconds > 0) return seconds;
    if (row.lifetime.seconds > 0) return row.lifetime.seconds;
    return std::nullopt;
}

}
