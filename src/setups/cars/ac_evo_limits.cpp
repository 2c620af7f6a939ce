/*
 * Converts between the physical values of a car's settings and clicks, by even steps or by a table
 * of pairs, and narrows general limits to one car. Each conversion first asks
 * field_limits_click_range whether the entry is usable, and goes on only with a range whose two
 * ends are set. The tables of cars and settings are read once, on first use, and shared from then
 * on. A car that they do not know leaves the general limits as they were.
 */
#include "setups/cars/ac_evo_limits.h"

#include "names/letters.h"
#include "setups/tables.h"

namespace setups {
namespace {

// Must hold before click_at is called, which divides by the step. A NaN fails the comparisons and
// is refused too.
bool has_steps(const FieldLimits& limits) {
    return limits.step > std::numeric_limits<float>::epsilon() && limits.min <= limits.max;
}

// The minimum is click 1: with min 50 and step 0.5, a value of 52 is 4 steps up and so click 5.
// Values below the minimum give 1, and the sum saturates so that a huge quotient cannot overflow.
std::int32_t click_at(const FieldLimits& limits, float value) {
    return std::max(saturating_sum(rounded((value - limits.min) / limits.step), 1), 1);
}

}

std::optional<ParamRange> field_limits_click_range(const FieldLimits& limits) {
    if (!limits.is_modifiable) return ParamRange{.min = 1, .max = 1};
    // A table takes precedence over min, max and step. Its rows must be sorted by click, as the
    // first and last are taken for the ends.
    if (limits.lut) {
        if (limits.lut->empty()) return std::nullopt;
        return ParamRange{.min = limits.lut->front().click, .max = limits.lut->back().click};
    }
    if (!has_steps(limits)) return std::nullopt;
    return ParamRange{.min = 1, .max = click_at(limits, limits.max)};
}

// With 10 to 20 in steps of 2, values below 9 or above 21 are outside; 9 and 21 themselves are
// not. Fixed settings and those with a table are never outside.
bool field_limits_outside(const FieldLimits& limits, float value) {
    return limits.is_modifiable && !limits.lut && has_steps(limits)
           && (value < limits.min - limits.step / 2 || value > limits.max + limits.step / 2);
}

std::string EvoLimitsTable::ac_car_data_key(std::string_view car) const {
    std::string name(car), key = names::normalize_car_key(car);
    if (!key.starts_with("ks_")) key.insert(0, "ks_");
    // The name as given wins if the table has it; the normalized key is used only if it is there
    // instead.
    return !cars.contains(name) && cars.contains(key) ? key : name;
}

const RawCarLimits& EvoLimitsTable::of(std::string_view car) const {
    // Static, so that the returned reference stays valid for a car that is not found.
    static const RawCarLimits unknown;
    const auto found = cars.find(ac_car_data_key(car));
    return found == cars.end() ? unknown : found->second;
}

const EvoLimitsTable& evo_setup_limits_table() {
    static const EvoLimitsTable table{or_empty(read_table<decltype(EvoLimitsTable::cars)>("evo_setup_limits"),
                                               "[EVO_LIMITS] Failed to parse evo_setup_limits.json")};
    return table;
}

// The bump stop's range is kept in millimetres, not in clicks.
CarSetupLimits with_evo_limits(CarSetupLimits of_any_car, const RawCarLimits& car) {
    // Copies at most `places` entries to consecutive slots from `first` on. A short list or an
    // unusable entry leaves the general limit of that slot.
    const auto take = [&](EvoSetting setting, Slot first, std::size_t places) {
        for (std::size_t i = 0; i < std::min(places, setting.size()); ++i)
            if (const auto range = field_limits_click_range(setting[i]))
                of_any_car.set_known(first + i, *range);
    };
    take(car.arbs, Slot::arb_front, 2);
    take(car.wheel_rate, Slot::wheel_rate, 4);
    take(car.bump_stop_rate_up, Slot::bump_stop_rate, 4);
    take(car.slow_bump, Slot::bump_slow, 4);
    take(car.fast_bump, Slot::bump_fast, 4);
    take(car.slow_rebound, Slot::rebound_slow, 4);
    take(car.fast_rebound, Slot::rebound_fast, 4);
    take(car.caster, Slot::caster_left, 2);
    return of_any_car;
}

CarSetupLimits without_missing(CarSetupLimits limits, std::string_view car) {
    using Table = std::map<std::string, std::vector<std::string>>;
    static const Table table =
        or_empty(read_table<Table>("evo_settings"), "[EVO_LIMITS] Failed to parse evo_settings.json");
    // The game shows "Porsche 992 GT3 R" for ks_porsche_992_gt3_r_rennsport.
    std::string key = names::normalize_car_key(car);
    if (!key.starts_with("ks_")) key.insert(0, "ks_");
    auto found = table.find(key);
    if (found == table.end()) {
        const auto is_longer = [&](auto row) {
            return row != table.end() && row->first.starts_with(key + "_");
        };
        // No exact id, so look for one that continues this key after an underscore. The map is
        // sorted, so such ids stand together: if the next row matches too, the name is ambiguous
        // and the limits stay unchanged.
        found = table.lower_bound(key + "_");
        if (!is_longer(found) || is_longer(std::next(found))) return limits;
    }
    // Works on a copy, so that a failing set_available cannot leave the limits half changed.
    CarSetupLimits known = limits;
    return set_available(known, found->second) ? known : limits;
}

std::optional<std::int32_t> ac_param_value_to_click(EvoSetting setting, std::size_t index, float value) {
    const auto range = index < setting.size() ? field_limits_click_range(setting[index]) : std::nullopt;
    if (!range) return std::nullopt;
    const FieldLimits& limits = setting[index];
    if (!limits.is_modifiable) return range->min;
    // click_at keeps the result at 1 or more, and this keeps it at the last click, so values
    // beyond the limits land on the nearest end.
    if (!limits.lut) return std::min(click_at(limits, value), *range->max);
    // Takes the row with the nearest value; of two equally near, the first.
    return std::ranges::min(*limits.lut, {}, [&](ClickValue row) { return std::abs(row.value - value); })
        .click;
}

std::optional<float> ac_param_click_to_value(EvoSetting setting, std::size_t index, std::int32_t click) {
    const auto range = index < setting.size() ? field_limits_click_range(setting[index]) : std::nullopt;
    if (!range) return std::nullopt;
    const FieldLimits& limits = setting[index];
    if (limits.lut && !limits.lut->empty())
        return std::ranges::min(*limits.lut, {},
                                [&](ClickValue row) { return std::abs(std::int64_t{row.click} - click); })
            .value;
    // The inverse of click_at: with min 50 and step 0.5, click 5 gives 50 + 4 * 0.5 = 52. Clicks
    // out of range are clamped first.
    return limits.min + static_cast<float>(std::clamp(click, 1, *range->max) - 1) * limits.step;
}

std::int32_t ac_value_to_click(EvoSetting setting, std::size_t index, float value) {
    return ac_param_value_to_click(setting, index, value).value_or(rounded(value));
}

float ac_click_to_value(EvoSetting setting, std::size_t index, std::int32_t click, float current) {
    // The index is tested first, as the checks after it read the entry.
    if (index < setting.size()
        && (!setting[index].is_modifiable || field_limits_outside(setting[index], current)))
        return current;
    return ac_param_click_to_value(setting, index, click).value_or(static_cast<float>(click));
}

}
