#pragma once
#include <cstddef>
#include <cstdint>

namespace setups {

// The settings that a car has a range for. One that each wheel has takes four places and names the first.
enum class Slot : std::uint8_t {
    rear_wing,
    front_splitter,
    ride_height,
    brake_duct_front = ride_height + 4,
    brake_duct_rear,
    camber,
    toe = camber + 4,
    caster_left = toe + 4,
    caster_right,
    steer_ratio,
    arb_front,
    arb_rear,
    wheel_rate,
    bump_stop_rate = wheel_rate + 4,
    bump_stop_window = bump_stop_rate + 4,
    bump_slow = bump_stop_window + 4,
    rebound_slow = bump_slow + 4,
    bump_fast = rebound_slow + 4,
    rebound_fast = bump_fast + 4,
    diff_preload = rebound_fast + 4,
    tyre_pressure,
    tc = tyre_pressure + 4,
    tc2,
    abs,
    ecu_map,
    brake_torque,
    brake_bias,
    brake_pads,
    fuel,
    tyre_set,
};
inline constexpr std::size_t slot_count = static_cast<std::size_t>(Slot::tyre_set) + 1;

// Slot::camber + 2 is that of the rear left wheel.
[[nodiscard]] constexpr Slot operator+(Slot first, std::size_t wheel) {
    return static_cast<Slot>(static_cast<std::size_t>(first) + wheel);
}

}
