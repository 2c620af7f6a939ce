#pragma once
#include "setups/cars/limits.h"

// The files of Assetto Corsa EVO hold physical values. These limits turn them into clicks, which count from
// 1, and back.
namespace setups {

struct ClickValue {
    std::int32_t click = 0;
    float value = 0;
};
constexpr auto description(Of<ClickValue>) {
    return record("ClickValue", field<&ClickValue::click>(required), field<&ClickValue::value>(required));
}

struct FieldLimits {
    float min = 0, max = 0, step = 0;  // in the setting's own unit; with a `lut` they count clicks
    std::optional<std::vector<ClickValue>> lut;
    bool is_modifiable = true;
};
constexpr auto description(Of<FieldLimits>) {
    using L = FieldLimits;
    return record("FieldLimits", field<&L::min>(required), field<&L::max>(required),
                  field<&L::step>(required), field<&L::lut>(), field<&L::is_modifiable>());
}

[[nodiscard]] std::optional<ParamRange> field_limits_click_range(const FieldLimits& limits);
// By more than half a step, so that no click stands for it.
[[nodiscard]] bool field_limits_outside(const FieldLimits& limits, float value);

// Of one car: for each wheel, but for each axle in `arbs` and each front wheel in `caster`.
struct RawCarLimits {
    std::vector<FieldLimits> arbs, wheel_rate, bump_stop_rate_up, bump_stop_range_up, slow_bump, fast_bump,
        slow_rebound, fast_rebound, caster;
};
constexpr auto description(Of<RawCarLimits>) {
    using L = RawCarLimits;
    return record("RawCarLimits", field<&L::arbs>(), field<&L::wheel_rate>(), field<&L::bump_stop_rate_up>(),
                  field<&L::bump_stop_range_up>(), field<&L::slow_bump>(), field<&L::fast_bump>(),
                  field<&L::slow_rebound>(), field<&L::fast_rebound>(), field<&L::caster>());
}

struct EvoLimitsTable {
    std::map<std::string, RawCarLimits> cars;

    // The game's id for "Ferrari 488 GT3", if the table has it; else the name as given.
    [[nodiscard]] std::string ac_car_data_key(std::string_view car) const;
    [[nodiscard]] const RawCarLimits& of(std::string_view car) const;  // empty lists for an unknown one
};
[[nodiscard]] const EvoLimitsTable& evo_setup_limits_table();

[[nodiscard]] CarSetupLimits with_evo_limits(CarSetupLimits of_any_car, const RawCarLimits& car);

// Of the 71 cars that are known, which settings their garages have. Any other keeps them all.
[[nodiscard]] CarSetupLimits without_missing(CarSetupLimits limits, std::string_view car);

// `setting` is one of a car's lists. None where it has no usable entry at `index`.
using EvoSetting = std::span<const FieldLimits>;
[[nodiscard]] std::optional<std::int32_t> ac_param_value_to_click(EvoSetting setting, std::size_t index,
                                                                  float value);
[[nodiscard]] std::optional<float> ac_param_click_to_value(EvoSetting setting, std::size_t index,
                                                           std::int32_t click);
// Without limits, click and value are the same number. A value that cannot be changed, or that lies beyond
// the limits, stays `current`.
[[nodiscard]] std::int32_t ac_value_to_click(EvoSetting setting, std::size_t index, float value);
[[nodiscard]] float ac_click_to_value(EvoSetting setting, std::size_t index, std::int32_t click,
                                      float current);

}
