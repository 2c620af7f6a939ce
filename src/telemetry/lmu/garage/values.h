#pragma once
#include "telemetry/frame/session.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace telemetry::lmu {

// A setting of the garage screen, in clicks.
struct GarageValue {
    std::string text;  // what the screen shows for it
    std::int32_t min = 0, max = 0, current = 0;
    bool is_fixed = true;  // the driver cannot change it

    bool operator==(const GarageValue&) const = default;
};
using GarageValues =
    std::map<std::string, GarageValue, std::less<>>;  // "VM_BRAKE_BALANCE", "WM_PRESSURE-W_FL"

inline constexpr std::string_view brake_balance = "VM_BRAKE_BALANCE", fuel_level = "VM_FUEL_LEVEL";

[[nodiscard]] std::optional<GarageValue> value_of(const GarageValues& values, std::string_view name);
[[nodiscard]] constexpr std::int32_t clamp_param_index(std::int32_t click, const GarageValue& value) {
    return std::clamp(click, value.min, value.max);
}

// For the log: "14 (56.0:44.0)", "0..9 fixed=false", and "none" for a setting that the car does not have
[[nodiscard]] std::string setting_text(const std::optional<GarageValue>& value);
[[nodiscard]] std::string garage_value_text(const GarageValues& values, std::string_view name);

[[nodiscard]] std::string wheel_key(std::string_view name, std::size_t wheel);  // "WM_PRESSURE-W_FL"
// One setting that each wheel has: "WM_PRESSURE" and "WM_BRAKEDISC". None when one of them does not read.
[[nodiscard]] std::optional<Wheels> each_wheel(const GarageValues& values, std::string_view name,
                                               std::optional<float> (*read)(std::string_view text));

[[nodiscard]] std::optional<float> parse_kpa_value(std::string_view text);              // "180 kPa"
[[nodiscard]] std::optional<float> parse_disc_thickness(std::string_view text);         // m: "32 mm", "3.2cm"
[[nodiscard]] std::optional<Wheels> garage_cold_pressures(const GarageValues& values);  // psi

}
