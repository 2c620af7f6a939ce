#pragma once
#include "setups/rules/window.h"

// The rules that remember nothing. Those that do: pressure_rule.h, brake_rules.h.
namespace setups::rules {

// tyre_rules.cpp
[[nodiscard]] IssueList tyre_temperatures(const Window& window);
[[nodiscard]] float tyres_too_hot_above(const Window& window);  // °C, mean of an axle
// °C in which a tyre of ACC works, where that is known better than by its class.
struct TyreWindow {
    float low, high;
};
[[nodiscard]] std::optional<TyreWindow> acc_tire_window(const Window& window);

// driver_aid_rules.cpp
[[nodiscard]] IssueList driver_aids(const Window& window);

// suspension_rules.cpp
[[nodiscard]] IssueList bottoming_and_rake(const Window& window);
[[nodiscard]] IssueList dampers(const Window& window);
[[nodiscard]] IssueList springs(const Window& window);

// balance_rules.cpp
[[nodiscard]] IssueList high_speed_aero(const Window& window);
[[nodiscard]] IssueList anti_roll_bars(const Window& window);
[[nodiscard]] IssueList balance(const Window& window);

// alignment_rules.cpp
[[nodiscard]] IssueList toe(const Window& window);
[[nodiscard]] IssueList camber(const Window& window);

// engine_and_drag_rules.cpp
[[nodiscard]] bool is_drag_limited(const SetupMetrics& window);
[[nodiscard]] IssueList drag(const Window& window);
[[nodiscard]] IssueList engine_cooling(const Window& window);
struct Stint {
    std::uint32_t laps = 0;
    float flat_out_fraction = 0;  // of the time: full throttle near the top speed
};
[[nodiscard]] IssueList wing_trim(const Window& window, const Stint& stint);

}
