/*
 * Gives each thing a driver can practise a fixed number in one byte, and counts them.
 */
#pragma once
#include "base/row_for.h"

#include <cstddef>
#include <cstdint>

namespace coaching {

// What a driver can practise in a corner. The numbers are stored.
enum class LoopAction : std::uint8_t {
    carry_speed,
    brake_earlier,
    brake_later,
    release_earlier,
    brake_into_turn_in,
    brake_before_lock,
    brake_then_turn,
    release_slower,
    release_one_motion,
    no_coast,
    pick_a_pedal,
    throttle_to_brake,
    gear_lower,
    gear_higher,
    upshift_sooner,
    no_lift_mid_corner,
    lift_gently,
    throttle_progressive,
    part_throttle_till_straight,
    throttle_one_press,
    full_throttle_sooner,
    throttle_earlier,
    no_steer_on_power,
    unwind_on_throttle,
    one_steering_input,
    keep_boost,
    kerb_less_apex,
    kerb_less_exit,
    kerb_softer,
    kerb_off_wet,
    kerb_more_apex,
    kerb_more_exit,
    line_wider_exit,
    line_wider_entry,
    lift_not_brake,
    apex_gear,
    line_tighter_apex,
    line_further_entry,
    line_further_apex,
    line_further_exit,
    upshift_later
};
// The count hangs on the last enumerator: upshift_later is 40, which makes 41. Since the numbers
// are stored, a new action goes behind the last one and takes its place in this line; put in
// between, it would shift the numbers of those after it.
inline constexpr std::size_t loop_actions = static_cast<std::size_t>(LoopAction::upshift_later) + 1;
static_assert(has_enumerators<LoopAction, loop_actions>);

}
