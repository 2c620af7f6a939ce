/*
 * Sorts a coaching line into a LineClass by its key, trigger and category. The first test that
 * matches decides, and the class of the category is what remains when none does. Two key tables
 * overlap, so the order of their tests matters: one lists whole keys, the other beginnings that
 * fit many of the same keys. A further table pairs numbers with module names; the sorting doesn't
 * read it.
 */
#include "coaching/queue/triggers.h"

#include <algorithm>

namespace coaching {

namespace {

// Compared as whole keys, so a new key isn't a technique line by its beginning alone. Unless the
// trigger decides first, `brake.earlier_race` is technique, while a `brake.` key that isn't listed
// is exempt.
constexpr std::string_view technique_keys[] = {
    // clang-format off
    "brake.earlier_practice", "brake.earlier_quali", "brake.earlier_race", "brake.point_earlier_good",
    "brake.release_at_apex_nopb", "brake.release_deeper_good", "brake.release_early_short",
    "brake.release_heavy_coast_nopb", "brake.release_late_apex", "brake.release_vs_pb_earlier",
    "brake.release_vs_pb_later",
    "coasting.dead_low", "coasting.dead_medium", "coasting.lift_to_brake", "coasting.partial",
    "curb.excessive_heavy", "curb.excessive_wet", "curb.underuse",
    "electronics.tc_beginner_raise", "electronics.tc_good_refine", "electronics.tc_high_technique",
    "electronics.tc_low_lower_1", "electronics.tc_low_lower_2",
    "exit.minor_late_throttle", "exit.moderate_aggressive", "exit.moderate_late", "exit.moderate_timid",
    "exit.significant_late", "exit.significant_poor_line",
    "gear.late_shift_mild", "gear.late_shift_severe", "gear.limiter_mild", "gear.limiter_severe",
    "gear.low_rpm_mild", "gear.low_rpm_severe",
    "liftoff.full_lift", "liftoff.slip_mild", "liftoff.slip_minor", "liftoff.slip_moderate",
    "liftoff.slip_severe", "liftoff.snap_severe",
    "steering.corrections_high", "steering.corrections_low",
    "tc.decrease", "tc.decrease_none", "tc.slip_lower",
    "throttle.hesitation_long", "throttle.hesitation_med", "throttle.hesitation_short", "throttle.jerky_med",
    "throttle.jerky_mild", "throttle.lap_summary_hesitations", "throttle.lap_summary_spikes",
    "throttle.steer_adding", "throttle.steer_held", "throttle.tc_spike_mild", "throttle.tc_spike_severe",
    "throttle.tc_sustained_mild", "throttle.tc_sustained_severe", "throttle.turbo_mild",
    "throttle.turbo_severe",
    "trail.brake_steer_mild", "trail.brake_steer_moderate", "trail.brake_steer_severe",
    "trail.dead_zone_mild", "trail.dead_zone_moderate", "trail.dead_zone_severe",
    "trail.lap_summary_dead_zones", "trail.lap_summary_release", "trail.release_jerky",
    "trail.release_sudden_moderate", "trail.release_sudden_severe", "trail.release_toofast",
    "weight.simultaneous",
    // clang-format on
};
// All other keys that begin so are said whatever the segment loop does.
constexpr std::string_view exempt_beginnings[] = {"throttle.", "trail.", "liftoff.", "coasting.", "steering.",
                                                  "gear.",     "brake.", "weight.",  "curb.",     "exit."};

}

// The name doesn't always show the number: `mental_coaching` has 5 like the `level5_` names. The
// size is spelled out, so a thirteenth row doesn't compile until the 12 is raised.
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

LineClass classify_line_key(const CoachingMessage& line) {
    const std::string_view key = line.key, category = category_proper(line.category);
    if (key.starts_with("loop.") || category.starts_with("loop_")) return LineClass::exempt;
    // A class set for the trigger wins over the key, even over a listed technique key.
    if (const auto line_class = trigger_row(line.trigger).line_class) return *line_class;
    // Has to come before the beginnings: `trail.release_jerky` also starts with `trail.` and would
    // end up exempt.
    if (std::ranges::find(technique_keys, key) != std::end(technique_keys)) return LineClass::technique;
    if (std::ranges::any_of(exempt_beginnings,
                            [&](std::string_view beginning) { return key.starts_with(beginning); }))
        return LineClass::exempt;
    // An unlisted `tc.` or `electronics.` key gets here, for instance, since neither beginning is
    // exempt.
    return category_row(line.category).line_class;
}

}
