#pragma once
#include "base/record/describe.h"

// Rows hold these by their names: name_of and named.
namespace setups {

enum class IssueSeverity : std::uint8_t { low, medium, high, critical };
constexpr auto description(Of<IssueSeverity>) {
    return enumeration("IssueSeverity", "low", "medium", "high", "critical");
}

enum class IssueCategory : std::uint8_t {
    tire_pressure,
    tire_balance,
    brake_balance,
    electronics,
    suspension,
    aero,
    differential,
    mechanical,
    tires,
    alignment
};
constexpr auto description(Of<IssueCategory>) {
    return enumeration("IssueCategory", "tire_pressure", "tire_balance", "brake_balance", "electronics",
                       "suspension", "aero", "differential", "mechanical", "tires", "alignment");
}

enum class SetupIssueKind : std::uint8_t {
    pressure_too_high,
    pressure_too_low,
    pressure_imbalance_front_rear,
    overheating_front,
    overheating_rear,
    overheating_left_right,
    front_locking,
    rear_locking,
    brake_bias_overheat_front,
    brake_bias_overheat_rear,
    brake_ducts_too_open,
    brake_ducts_too_restricted,
    tc_technique_opportunity,
    tc_technique_refinement,
    tc_can_lower,
    abs_technique_opportunity,
    abs_technique_refinement,
    abs_can_lower,
    bottoming_front,
    bottoming_rear,
    ride_height_too_low,
    ride_height_too_high,
    front_arb_too_stiff,
    rear_arb_too_stiff,
    front_arb_too_soft,
    rear_arb_too_soft,
    corner_balance_trait,
    wheel_rate_too_stiff,
    wheel_rate_too_soft,
    bump_stop_engaging_too_often,
    dampers_too_stiff,
    dampers_too_soft,
    understeer,
    oversteer,
    low_speed_understeer,
    high_speed_oversteer,
    high_speed_oversteer_springs,
    high_speed_oversteer_aero,
    low_speed_oversteer,
    high_speed_understeer,
    drag_limited,
    wing_trim,
    aero_imbalance_front,
    aero_imbalance_rear,
    splitter_too_aggressive,
    excessive_wheelspin,
    preload_too_low,
    engine_overheating,
    engine_running_hot,
    engine_cold,
    camber_too_negative,
    camber_not_negative_enough,
    toe_front_too_much_out,
    toe_front_too_much_in,
    toe_rear_too_much_out,
    toe_rear_too_much_in
};
constexpr auto description(Of<SetupIssueKind>) {
    return enumeration(
        "SetupIssueKind", "pressure_too_high", "pressure_too_low", "pressure_imbalance_front_rear",
        "overheating_front", "overheating_rear", "overheating_left_right", "front_locking", "rear_locking",
        "brake_bias_overheat_front", "brake_bias_overheat_rear", "brake_ducts_too_open",
        "brake_ducts_too_restricted", "tc_technique_opportunity", "tc_technique_refinement", "tc_can_lower",
        "abs_technique_opportunity", "abs_technique_refinement", "abs_can_lower", "bottoming_front",
        "bottoming_rear", "ride_height_too_low", "ride_height_too_high", "front_arb_too_stiff",
        "rear_arb_too_stiff", "front_arb_too_soft", "rear_arb_too_soft", "corner_balance_trait",
        "wheel_rate_too_stiff", "wheel_rate_too_soft", "bump_stop_engaging_too_often", "dampers_too_stiff",
        "dampers_too_soft", "understeer", "oversteer", "low_speed_understeer", "high_speed_oversteer",
        "high_speed_oversteer_springs", "high_speed_oversteer_aero", "low_speed_oversteer",
        "high_speed_understeer", "drag_limited", "wing_trim", "aero_imbalance_front", "aero_imbalance_rear",
        "splitter_too_aggressive", "excessive_wheelspin", "preload_too_low", "engine_overheating",
        "engine_running_hot", "engine_cold", "camber_too_negative", "camber_not_negative_enough",
        "toe_front_too_much_out", "toe_front_too_much_in", "toe_rear_too_much_out", "toe_rear_too_much_in");
}

}
