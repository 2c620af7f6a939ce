#pragma once
#include "setups/levers.h"

namespace setups {

// The driver turns these in the car, so they are told and not written.
[[nodiscard]] constexpr bool is_in_car_lever(SetupParameter parameter) {
    return parameter <= SetupParameter::BrakeBias;
}
[[nodiscard]] constexpr bool is_pressure_lever(SetupParameter parameter) {
    return parameter >= SetupParameter::TirePressureFL && parameter <= SetupParameter::TirePressureAll;
}
[[nodiscard]] constexpr bool is_garage_lever(SetupParameter parameter) {
    return parameter > SetupParameter::FuelLoad;
}
[[nodiscard]] constexpr bool is_camber_lever(SetupParameter parameter) {
    return parameter >= SetupParameter::CamberFL && parameter <= SetupParameter::CamberRR;
}
[[nodiscard]] constexpr bool is_bar_lever(SetupParameter parameter) {
    return parameter == SetupParameter::FrontArb || parameter == SetupParameter::RearArb;
}
[[nodiscard]] constexpr bool is_duct_lever(SetupParameter parameter) {
    return parameter == SetupParameter::BrakeDuctFront || parameter == SetupParameter::BrakeDuctRear;
}

struct AppliedChange {
    SetupParameter parameter = SetupParameter::TcLevel;  // the one that moved
    float before = 0, after = 0;  // of an axle: the mean. Brake bias as the game reports it
    bool clamped = false;         // a limit stopped it short
    bool filed = false;           // an in-car lever that went into the file, as the car was parked
    std::int64_t issue_id = 0;

    [[nodiscard]] constexpr std::string_view label() const { return lever(parameter).label; }
    // Its row stays pending until the driver has been told.
    [[nodiscard]] constexpr bool is_for_the_driver() const { return is_in_car_lever(parameter) && !filed; }
    [[nodiscard]] std::string text() const;  // "rear_wing: 3.00 -> 5.00"
};

}
