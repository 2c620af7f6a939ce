#pragma once
#include "base/result.h"
#include "base/row_for.h"
#include "names/games.h"
#include "setups/cars/param_range.h"
#include "setups/clicks.h"
#include "setups/levers.h"
#include "telemetry/lmu/garage/values.h"

#include <bitset>

// What the garage of a simulator allows on a car. Every change of a setup has to stay inside.
namespace setups {

using telemetry::lmu::GarageValue;
using telemetry::lmu::GarageValues;

struct CarSetupLimits {
    std::optional<Clicks> zero_toe;          // the click at which a wheel points straight ahead
    std::optional<float> brake_bias_offset;  // ACC reports and stores this much more than it shows
    std::array<std::optional<ParamRange>, slot_count> ranges;
    std::bitset<slot_count> guessed;  // for any car of the game: real values may lie far outside
    std::bitset<slot_count> missing;  // the car has no such setting, or a fixed one

    [[nodiscard]] auto& operator[](Slot slot) { return row_for(ranges, slot); }
    [[nodiscard]] const auto& operator[](Slot slot) const { return row_for(ranges, slot); }
    [[nodiscard]] const auto& operator[](SetupParameter parameter) const {
        return (*this)[lever(parameter).range];
    }
    void set_known(Slot slot, const ParamRange& range) {
        (*this)[slot] = range;
        guessed.reset(static_cast<std::size_t>(slot));
    }
};

// A setting that each wheel has, or the car once: "camber", "rear_wing". As the tables in assets/setups/
// name them.
using NamedRanges = std::map<std::string, std::vector<ParamRange>>;
// One range stands for all wheels, two for the axles.
[[nodiscard]] Result<> set_ranges(CarSetupLimits& limits, const NamedRanges& ranges);

// Marks all other settings as missing. "camber_rear" is what the rear wheels have of "camber".
[[nodiscard]] Result<> set_available(CarSetupLimits& limits, const std::vector<std::string>& settings);

enum LimitsMissing : std::uint8_t { game_unsupported = 1, car_unknown };  // the code of the error

// What assets/setups/game_limits.json says of a game's cars, all of it a guess for the single one
[[nodiscard]] CarSetupLimits limits_of_any_car(names::GameKind game);
// `told`: what the game itself has said of this car, if it does. Opens no file.
[[nodiscard]] Result<CarSetupLimits> param_range_for_car(names::GameKind game, std::string_view car,
                                                         const GarageValues* told = nullptr);

// False where nothing is known.
[[nodiscard]] bool lever_is_fixed(const Result<CarSetupLimits>& limits, SetupParameter parameter);

}
