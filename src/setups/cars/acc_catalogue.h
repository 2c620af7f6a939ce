#pragma once
#include "setups/cars/limits.h"

// The cars of Assetto Corsa Competizione, from assets/setups/sheets/cars.txt.
namespace setups {

// What the garage shows for a click.
struct ShownScale {
    float base = 0, per_click = 1;

    [[nodiscard]] float at(float click) const { return base + click * per_click; }
};
constexpr auto description(Of<ShownScale>) {
    return record("ShownScale", field<&ShownScale::base>(required), field<&ShownScale::per_click>(required));
}

// Absent where the car has no such setting, or its scale is not known.
struct AccDisplayOffsets {
    std::optional<ShownScale> ride_height_front, ride_height_rear;  // mm
    PerWheel<std::optional<ShownScale>> bump_stop_window;           // mm
    std::optional<ShownScale> diff_preload;                         // Nm
};
constexpr auto description(Of<AccDisplayOffsets>) {
    using D = AccDisplayOffsets;
    return record("AccDisplayOffsets", field<&D::ride_height_front>(), field<&D::ride_height_rear>(),
                  field<&D::bump_stop_window>(), field<&D::diff_preload>());
}

struct AccCar {
    CarSetupLimits limits;
    AccDisplayOffsets display;
    // The second and fourth `rideHeight` of a file, which the garage does not offer.
    std::optional<std::array<std::int32_t, 2>> hidden_ride_heights;
    std::optional<std::array<float, 2>> axle_pressure_offsets;  // psi that its tyres gain beyond the usual
};

// By the exact id; null for any other text. Two ids of one car give the same record.
[[nodiscard]] const AccCar* acc_car_catalogue(std::string_view car);

// The brake bias as the game shows it, from the one that it reports. None for an ACC car that is not known.
[[nodiscard]] std::optional<float> catalogue_value_delta(names::GameKind game, std::string_view car,
                                                         float brake_bias);
// The way back. What was shown of an unknown car is what it reports.
[[nodiscard]] float brake_bias_from_shown(names::GameKind game, std::string_view car, float shown);

// Cold pressures: psi, and the clicks of a file.
inline constexpr float usual_min_pressure = 20.3F;
[[nodiscard]] float catalogue_min_pressure(std::string_view car);
[[nodiscard]] float catalogue_pressure_from_clicks(std::string_view car, std::int32_t clicks);
[[nodiscard]] std::int32_t catalogue_clicks_from_pressure(std::string_view car, float psi);

}
