#pragma once
#include "base/row_for.h"

#include <array>
#include <cstdint>
#include <string_view>

// Why a finding did not change the setup.
namespace setups {

enum class SkipReason : std::uint8_t {
    below_threshold,
    excluded_parameter,
    no_structured_action,
    unsupported_parameter,
    awaiting_garage_range,
    no_change_direction,
    duplicate_in_batch,
    no_op_after_clamp,
    session_travel_exhausted,
    vetoed_by_measured_heat,
    stale_measurement,
    compound_mismatch,
    session_class_mismatch,
    condition_mismatch,
    awaiting_a_driven_session,
    outvoted_by_net_demand,
    contradicted_by_newer_diagnosis,
    system_not_fitted,
    camber_withheld,
    covered_by_learned_reference,
    held_at_best_pace_duct,
    held_by_seed_band,
    in_car_decision_expired,
    balance_step_capped,
    taken_back_by_lap_times,
    between_two_clicks,
};

enum class SkipGrade : std::uint8_t {
    permanent,    // the row is retired
    conditional,  // another export may think otherwise; these are counted
    held_back     // for this pass only
};

struct SkipKind {
    std::string_view name;  // as it is stored
    SkipGrade grade;
};
inline constexpr std::array<SkipKind, 26> skip_kinds{{
    {"below_threshold", SkipGrade::conditional},
    {"excluded_parameter", SkipGrade::permanent},
    {"no_structured_action", SkipGrade::permanent},
    {"unsupported_parameter", SkipGrade::permanent},
    {"awaiting_garage_range", SkipGrade::conditional},
    {"no_change_direction", SkipGrade::permanent},
    {"duplicate_in_batch", SkipGrade::held_back},
    {"no_op_after_clamp", SkipGrade::permanent},
    {"session_travel_exhausted", SkipGrade::held_back},
    {"vetoed_by_measured_heat", SkipGrade::conditional},
    {"stale_measurement", SkipGrade::permanent},
    {"compound_mismatch", SkipGrade::conditional},
    {"session_class_mismatch", SkipGrade::conditional},
    {"condition_mismatch", SkipGrade::conditional},
    {"awaiting_a_driven_session", SkipGrade::held_back},
    {"outvoted_by_net_demand", SkipGrade::permanent},
    {"contradicted_by_newer_diagnosis", SkipGrade::permanent},
    {"system_not_fitted", SkipGrade::permanent},
    {"camber_withheld", SkipGrade::permanent},
    {"covered_by_learned_reference", SkipGrade::permanent},
    {"held_at_best_pace_duct", SkipGrade::permanent},
    {"held_by_seed_band", SkipGrade::held_back},
    {"in_car_decision_expired", SkipGrade::permanent},
    {"balance_step_capped", SkipGrade::held_back},
    {"taken_back_by_lap_times", SkipGrade::held_back},
    {"between_two_clicks", SkipGrade::held_back},
}};

[[nodiscard]] constexpr const SkipKind& kind_of(SkipReason reason) { return row_for(skip_kinds, reason); }

}
