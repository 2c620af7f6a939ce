#pragma once
#include <array>
#include <cstdint>

namespace setups {

// What the car does that a setup can be blamed for. Slow is below 100 km/h, fast above 150. An `unaided`
// understeer came without ABS at work, such an oversteer without traction control.
enum class Event : std::uint8_t {
    front_lockup,
    rear_lockup,
    tc_activation,
    abs_activation,
    hard_braking,  // which gives ABS something to do
    front_bottoming,
    rear_bottoming,
    understeer,
    oversteer,
    wheelspin,
    slow_understeer,
    fast_understeer,
    slow_oversteer,
    fast_oversteer,
    mid_understeer,
    mid_oversteer,
    unaided_understeer,
    unaided_oversteer,
    unaided_slow_understeer,
    unaided_fast_understeer,
    unaided_slow_oversteer,
    unaided_fast_oversteer,
    count_  // behind the last
};

struct EventCounts {
    std::array<std::uint32_t, static_cast<std::size_t>(Event::count_)> all{};

    [[nodiscard]] std::uint32_t& operator[](Event event) { return all[static_cast<std::size_t>(event)]; }
    [[nodiscard]] std::uint32_t operator[](Event event) const { return all[static_cast<std::size_t>(event)]; }
    bool operator==(const EventCounts&) const = default;
};

}
