#pragma once
#include "setups/cars/lmu_car.h"
#include "setups/formats/ac_evo_setup.h"
#include "setups/managed_setup.h"

// Setups and garages that tests and benchmarks start from.
namespace setups {

inline ManagedSetup filled_setup(std::string car, std::string track = "spa") {
    ManagedSetup setup = build_setup_variant_set(std::move(car), std::move(track));
    setup.values.filled = true;
    return setup;
}

inline ManagedSetup porsche_at_spa() {
    ManagedSetup setup = filled_setup("porsche_992_gt3_r");
    setup.values.camber = by_axle(20, 15);
    setup.values.toe = by_axle(40, 42);
    setup.values.ride_height_wheel = by_axle(10, 20);
    setup.values.rear_wing = 14;
    setup.values.brake_bias = 78;
    return setup;
}

inline GarageValue adjustable(std::int32_t max, std::int32_t current, std::string text = "") {
    return {.text = std::move(text), .max = max, .current = current, .is_fixed = false};
}

inline GarageValues garage_of_the_499p() {
    GarageValues values{
        {"VM_REAR_WING", adjustable(9, 4)},          {"VM_FRONT_WING", {.text = "Fixed"}},
        {"VM_BRAKE_DUCTS", adjustable(6, 1)},        {"VM_BRAKE_DUCTS_REAR", adjustable(6, 1)},
        {"VM_DIFF_PRELOAD", adjustable(20, 25)},     {"VM_VIRTUAL_ENERGY", adjustable(100, 100)},
        {"VM_FUEL_LEVEL", adjustable(40, 2, "0.75")}};
    for (std::size_t wheel = 0; wheel < 4; ++wheel)
        values[telemetry::lmu::wheel_key("WM_PRESSURE", wheel)] = adjustable(60, 8, "140 kPa");
    return values;
}

inline AcEvoSetup made_up_evo_setup() {
    AcEvoSetup setup{.car_name = "ks_made_up_gt",
                     .mechanical_balance = {{28000, 16000}, 14, 61.5F, 100, 0.3F, 0.4F, 60},
                     .electronics = {.tc1 = 3, .tc2 = 2, .abs = 5, .esc = 1, .ebb = 0.5F, .engine_map = 1},
                     .aero = {{5, 5, 7.5F, 7.5F}, 54.6F, 61.5F, 0, 8.25F},
                     .fuel = 55,
                     .final_state = "preset_1"};
    setup.suspensions.fill({200000, 0.02F, 30000, 0.05F, 10000, 500, 0.01F});
    setup.dampers.fill({6, 4, 7, 5});
    setup.alignments.fill({25, -3.5F, 0.1F, -0.055F, -3.4F, 0.001F, 1});
    return setup;
}

}
