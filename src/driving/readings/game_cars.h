#pragma once
#include "driving/readings/brake_temperatures.h"

#include <optional>

namespace driving {

// How cold and how hot a tyre may be before it loses its grip, °C
struct GripRange {
    float cold, hot;
};

// What is known of the cars of one game. Where it has no row, they are as their class says.
struct GameCars {
    std::optional<BrakeTemperatures> brakes = usual_brakes;  // none: carbon discs work where others burn
    // Whose hot tyres are right at the usual pressure. It is known of few: a formula car is right at 21 psi,
    // where a GT3 car has a puncture.
    bool (*takes_usual_pressure)(names::CarClass) = [](names::CarClass) { return false; };
    bool takes_usual_rain_pressure = false;
    // Tyres that are kind to the impatient
    struct GtTyres {
        GripRange gt3, gt4, rain;
    };
    std::optional<GtTyres> gt_tyres = {};
    bool have_intermediates = false;                // tires for light rain
    bool repair_time_is_known = false;              // it is `repair_seconds`
    bool front_wing_is_changed_with_tyres = false;  // the damage of the sides is that of its halves
};
[[nodiscard]] const GameCars& cars_of(names::GameKind game);

[[nodiscard]] names::CarClass car_class_of(const telemetry::TelemetryData& frame, names::GameKind game);

// None: they are as all tyres of their kind.
[[nodiscard]] std::optional<GripRange> grip_range_of(names::GameKind game, names::CarClass car_class,
                                                     bool on_rain_tyres);

}
