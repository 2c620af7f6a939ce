/*
 * Rewrites the metric figures among a message's named values into imperial ones, in place, and
 * answers which unit words have to be exchanged to match. A table decides by the message's key
 * which names carry which measure; the measure then decides both the rounding and the words.
 * Values that are no number, or whose name is not listed, stay as they are.
 */
#include "base/imperial_units.h"

#include "base/numbers.h"
#include "base/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// A temperature also shifts its zero point, a difference only scales: 10 degrees Celsius are 50
// Fahrenheit as a reading, but 18 as a difference. Fuel keeps decimals, refuelling is rounded up
// to whole gallons.
enum class Measure : std::uint8_t { temperature, difference, speed, distance, fuel, refuelling };

// A row holds for each key that begins so. Pressures are in psi for everybody, and what has to be set in the
// game ("Set 38 liters for the stop") stands there in the game's own unit. What is "stored." was written
// with metric figures, and gets his when it is read.
struct Row {
    // `keys` is the beginning of a key, `names` a list separated by spaces.
    std::string_view keys, names;
    Measure measure;
};
// Several rows may hold for one key: "warmup.rate_fast" meets both "warmup." and its own row. Such
// rows must not share a name, or its value would be converted twice.
constexpr std::array rows{
    Row{"braketemp.", "avg temp", Measure::temperature},
    Row{"compound.cold_track", "T E", Measure::temperature},
    Row{"compound.hot_track", "T", Measure::temperature},
    Row{"engine.", "temp", Measure::temperature},
    Row{"formation.", "temp", Measure::temperature},
    Row{"sessionintro.conditions", "track air", Measure::temperature},
    Row{"tire.", "temp target min max", Measure::temperature},
    Row{"tirebal.", "hot cool", Measure::temperature},
    Row{"voice.tire_report", "fl fr rl rr", Measure::temperature},
    Row{"warmup.", "temp target", Measure::temperature},
    Row{"risk.tire_", "deg", Measure::difference},
    Row{"warmup.rate_fast", "rate", Measure::difference},
    Row{"apex.", "speed cur opt", Measure::speed},
    Row{"diff.", "speed", Measure::speed},
    Row{"entry.", "val", Measure::speed},
    Row{"exit.", "val", Measure::speed},
    Row{"loop.practice.", "kmh", Measure::speed},
    Row{"blueflag.", "dist", Measure::distance},
    Row{"dirtyctx.", "m", Measure::distance},
    Row{"formctx.", "m", Measure::distance},
    Row{"loop.action.", "kmh", Measure::speed},
    Row{"loop.action.", "m", Measure::distance},
    Row{"loop.practice.", "m", Measure::distance},
    Row{"pitctx.", "m", Measure::distance},
    Row{"fuel.", "save", Measure::fuel},
    Row{"reason.fuel.final_lap", "litres rate", Measure::fuel},
    Row{"reason.fuel.less_than_lap", "rate", Measure::fuel},
    Row{"reason.fuel.plan_pit", "rate", Measure::fuel},
    Row{"voice.fuel_report", "liters burn", Measure::fuel},
    Row{"voice.fuel_to_add", "liters", Measure::refuelling},
    Row{"voice.fuel_to_start_with", "liters", Measure::refuelling},
    Row{"stored.setup.desc.brake_", "temp", Measure::temperature},
    Row{"stored.setup.desc.camber_", "temp", Measure::difference},
    Row{"stored.setup.desc.drag_limited", "m", Measure::distance},
    Row{"stored.setup.desc.drag_limited", "kmh", Measure::speed},
    Row{"stored.setup.desc.engine_cold", "temp", Measure::temperature},
    Row{"stored.setup.desc.oil_", "temp", Measure::temperature},
    Row{"stored.setup.desc.tire_cold_", "temp", Measure::temperature},
    Row{"stored.setup.desc.tire_front_hot", "n", Measure::difference},
    Row{"stored.setup.desc.tire_hot_", "temp target hot cold", Measure::temperature},
    Row{"stored.setup.desc.tire_hot_side", "diff", Measure::difference},
    Row{"stored.setup.desc.tire_rear_hot", "n", Measure::difference},
    Row{"stored.setup.desc.toe_", "fl fr rl rr", Measure::temperature},
    Row{"stored.setup.desc.toe_", "delta", Measure::difference},
    Row{"stored.setup.desc.water_", "temp", Measure::temperature},
};

std::string converted(double value, Measure measure) {
    switch (measure) {
        case Measure::temperature: return fmt::format("{:.0f}", in_fahrenheit(value));
        case Measure::difference: return fmt::format("{:.0f}", in_fahrenheit_degrees(value));
        // Never below 1, so even 0 km/h reads as 1 mph.
        case Measure::speed: return fmt::format("{:.0f}", std::max(value / 1.609344, 1.0));
        case Measure::distance: {
            const double yards = value * 1.0936;
            // Fine steps when near, tens when far: 80 m give 87 yards, 200 m give 218.7 and so
            // 220.
            return fmt::format("{:.0f}", yards < 100 ? yards : std::round(yards / 10) * 10);
        }
        case Measure::refuelling:
            return fmt::format("{:.0f}", std::ceil(in_gallons(value)));  // never too little
        // Leaves the switch for the finer rounding below.
        case Measure::fuel: break;
    }
    const double gallons = in_gallons(value);
    // The smaller the amount, the more decimals, so that a small one does not shrink to zero:
    // 0.015 stays "0.015", 0.254 becomes "0.25" and 2.64 becomes "2.6".
    return fmt::format("{:.{}f}", gallons, gallons < 0.02 ? 3 : gallons < 1 ? 2 : 1);
}

// Only refuelling needs the singular: fuel always has decimals and never reads just "1".
std::optional<UnitWords> words_for(Measure measure, bool is_one) {
    switch (measure) {
        case Measure::speed: return UnitWords{"unit.kmh", "unit.mph"};
        case Measure::distance: return UnitWords{"unit.meters", "unit.yards"};
        case Measure::fuel: return UnitWords{"unit.liters", "unit.gallons"};
        case Measure::refuelling: return UnitWords{"unit.liters", is_one ? "unit.gallon" : "unit.gallons"};
        case Measure::temperature:
        case Measure::difference: break;
    }
    return std::nullopt;  // degrees are degrees
}

}

std::vector<UnitWords> in_imperial_units(std::string_view key, NamedValues& values) {
    std::vector<UnitWords> changed;
    for (const Row& row : rows) {
        if (!key.starts_with(row.keys)) continue;
        const std::vector<std::string_view> names = words(row.names);
        bool is_one = false;
        for (NamedValue& each : values) {
            constexpr std::string_view with_unit = " km/h";
            // A view into the value, so it must not be read once the value is replaced below.
            const std::string_view text = each.value;
            const bool has_unit = text.ends_with(with_unit);
            const auto figure =
                number_from<double>(has_unit ? text.substr(0, text.size() - with_unit.size()) : text);
            if (!figure || std::ranges::find(names, each.name) == names.end()) continue;
            // A unit inside the value changes along with it: "200 km/h" becomes "124 mph".
            each.value = converted(*figure, row.measure) + (has_unit ? " mph" : "");
            // Judged after rounding, so 0.3 gallons to refuel, written as "1", also take the
            // singular.
            is_one = each.value == "1";
        }
        // Added for each matching row that has unit words, whether or not a value was converted.
        if (const auto unit = words_for(row.measure, is_one)) changed.push_back(*unit);
    }
    return changed;
}
