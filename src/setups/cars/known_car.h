#pragma once
#include "setups/cars/limits.h"
#include "setups/cars/pressure_limits.h"
#include "setups/garages/garage.h"

namespace setups {

// All that is known of a car when an order is worked off, so that the rules open no file and take no lock.
struct KnownCar {
    names::GameKind game = names::GameKind::ACC;
    std::string name;  // as the game has it
    Result<CarSetupLimits> limits = fail("not asked for");
    std::shared_ptr<const AcCarData> ac_data;  // of an installed car whose files are open
    std::optional<AcPressureWindow> ac_window;
    SectionedSetup own_file;  // AC, LMU: the driver's, which ours is made from; empty without one
    LmuCar lmu;

    [[nodiscard]] const Garage& garage() const { return garage_or_none(game); }
    [[nodiscard]] std::optional<ParamRange> range(Slot slot) const {
        return limits ? (*limits)[slot] : std::nullopt;
    }
    // Where a move from `current` to `wanted` may end. A range that is only a guess never pulls a value in.
    [[nodiscard]] std::int32_t allowed(Slot slot, std::int32_t wanted, std::int32_t current) const;

    // A click that was driven once may be none of this car's by now.
    [[nodiscard]] std::int32_t adopted(Slot slot, std::int32_t click) const;

    [[nodiscard]] PressureTargets pressure_targets(bool wet) const;
    // The same within what the garage offers.
    [[nodiscard]] PressureTargets pressure_window(bool wet) const;
    // Nothing is known of its tyres but the pressures of its baseline.
    [[nodiscard]] bool is_ac_without_window() const { return garage().reads_car_files && !ac_window; }
};

// What the car's own files let one change, and how far.
void take_ranges(CarSetupLimits& limits, const AcCarData& car);

[[nodiscard]] KnownCar known_car(names::GameKind game, std::string name, LmuCar lmu = {},
                                 std::optional<AcCarData> ac_data = {});

}
