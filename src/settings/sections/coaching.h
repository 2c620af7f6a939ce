/*
 * Holds the coaching options and the settings of each numbered level. The general switches have
 * defaults of their own, while the levels start as an empty map and are filled from
 * first_coaching_levels when a configuration is brought up to date.
 */
#pragma once
#include "base/record/describe.h"

#include <map>
#include <string>

namespace settings {

enum class CornerNaming : std::uint8_t { names, numbers, both };
// The names must stay in the order of the enumerators, which are not repeated here.
constexpr auto description(Of<CornerNaming>) {
    return enumeration("CornerNaming", "names", "numbers", "both");
}

struct CoachingLevel {
    bool enabled = false;
    // Empty unless set; first_coaching_levels gives each level "balanced", while the general
    // intensity below starts as "medium".
    std::string intensity;
    std::map<std::string, bool> categories;  // one that is missing is on
};
constexpr auto description(Of<CoachingLevel>) {
    using C = CoachingLevel;
    return record("CoachingLevel", field<&C::enabled>(required), field<&C::intensity>(required),
                  field<&C::categories>(required));
}

struct CoachingConfig {
    bool enabled = true;
    std::string intensity = "medium";
    bool coaching_explanations = true;
    bool explain_the_why = true;
    bool dynamic_coaching = true;
    bool coach_every_corner = false;
    bool gear_call_every_corner = false;
    bool auto_throttle_performance = true;
    CornerNaming corner_naming = CornerNaming::names;
    std::map<std::string, CoachingLevel> levels;  // "1" to "6"; 6 is the race engineer's
};
constexpr auto description(Of<CoachingConfig>) {
    using C = CoachingConfig;
    return record("CoachingConfig", field<&C::enabled>(required), field<&C::intensity>(required),
                  field<&C::coaching_explanations>(), field<&C::explain_the_why>(),
                  field<&C::dynamic_coaching>(), field<&C::coach_every_corner>(),
                  field<&C::gear_call_every_corner>(), field<&C::auto_throttle_performance>(),
                  field<&C::corner_naming>(), field<&C::levels>());
}

// What a new user starts with. A level that an older file lacks is as here.
inline std::map<std::string, CoachingLevel> first_coaching_levels() {
    std::map<std::string, CoachingLevel> levels;
    // Indexing creates each level, switched off and without categories; only "1" is then enabled
    // and given a list.
    for (const char* number : {"1", "2", "3", "4", "5", "6"}) levels[number].intensity = "balanced";
    levels["1"].enabled = true;
    for (const char* category : {"brake_analysis", "sector_feedback", "fuel_management", "tire_management",
                                 "lap_completion", "race_awareness", "basic_technique"})
        levels["1"].categories[category] = true;
    // The caller merges this into the loaded map, which adds absent levels and leaves those
    // already there untouched, even if their categories differ.
    return levels;
}

}
