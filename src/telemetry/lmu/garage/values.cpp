#include "telemetry/lmu/garage/values.h"

#include "base/numbers.h"
#include "base/text.h"
#include "telemetry/lmu/conversions.h"

#include <fmt/core.h>

#include <array>
#include <cmath>

namespace telemetry::lmu {
namespace {

std::optional<float> number_before(std::string_view unit, std::string_view text) {
    if (!text.ends_with(unit)) return std::nullopt;
    return number_from<float>(trim(text.substr(0, text.size() - unit.size())));
}

}

std::optional<GarageValue> value_of(const GarageValues& values, std::string_view name) {
    const auto found = values.find(name);
    return found == values.end() ? std::nullopt : std::optional(found->second);
}

std::string setting_text(const std::optional<GarageValue>& value) {
    return value ? fmt::format("{} ({})", value->current, value->text) : "none";
}

std::string garage_value_text(const GarageValues& values, std::string_view name) {
    const auto value = value_of(values, name);
    return value ? fmt::format("{}..{} fixed={}", value->min, value->max, value->is_fixed) : "none";
}

std::string wheel_key(std::string_view name, std::size_t wheel) {
    constexpr std::array<std::string_view, 4> wheels{"-W_FL", "-W_FR", "-W_RL", "-W_RR"};
    return std::string(name).append(wheels[wheel]);
}

std::optional<Wheels> each_wheel(const GarageValues& values, std::string_view name,
                                 std::optional<float> (*read)(std::string_view text)) {
    Wheels result{};
    for (std::size_t wheel = 0; wheel < result.size(); ++wheel) {
        const auto value = value_of(values, wheel_key(name, wheel));
        const auto number = value ? read(value->text) : std::nullopt;
        if (!number) return std::nullopt;
        result[wheel] = *number;
    }
    return result;
}

std::optional<float> parse_kpa_value(std::string_view text) {
    const auto pressure = number_before("kPa", text);
    return pressure && std::isfinite(*pressure) && *pressure > 0 ? pressure : std::nullopt;
}

std::optional<float> parse_disc_thickness(std::string_view text) {
    struct Unit {
        std::string_view name;
        float metres;
    };
    constexpr std::array units{Unit{"mm", 0.001F}, Unit{"cm", 0.01F}, Unit{"m", 1}};
    constexpr float thinnest = 0.005F, thickest = 0.2F;
    for (const Unit& unit : units)
        if (const auto number = number_before(unit.name, trim(text))) {
            const float thickness = *number * unit.metres;
            return thickness >= thinnest && thickness < thickest ? std::optional(thickness) : std::nullopt;
        }
    return std::nullopt;
}

std::optional<Wheels> garage_cold_pressures(const GarageValues& values) {
    auto pressures = each_wheel(values, "WM_PRESSURE", parse_kpa_value);
    if (pressures)
        for (float& pressure : *pressures) pressure *= static_cast<float>(psi_per_kpa);
    return pressures;
}

}
