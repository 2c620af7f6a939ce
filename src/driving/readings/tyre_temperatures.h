#pragma once
#include "names/car_class.h"
#include "telemetry/frame/telemetry_data.h"

namespace driving {

// Core temperatures of a tyre, °C
struct TyreTemperatures {
    float cold, optimal_min, optimal_max, hot, critical;

    [[nodiscard]] TyreTemperatures lowered_for_wet(float wetness) const;
};

// `told`: by the game, which knows better than any table.
[[nodiscard]] TyreTemperatures tyre_temperatures_of(
    names::CarClass car_class, const std::optional<telemetry::WorkingTemperatures>& told = {});
// Rain tyres are made for a cooler window than any dry one. Who does not know which are on judges them the
// milder, the wetter it is.
[[nodiscard]] TyreTemperatures tyre_temperatures_now(const telemetry::TelemetryData& frame,
                                                     names::GameKind game);
// Below this a tyre has no grip yet; from here to the lower end of its window it is warming up.
[[nodiscard]] float no_grip_below(const telemetry::TelemetryData& frame, names::GameKind game);

// Of the core, or of the surface where the game tells no other. Null: it tells neither, or not now.
[[nodiscard]] const telemetry::Wheels* tyre_temperatures(const telemetry::TelemetryData& frame);
[[nodiscard]] std::optional<float> mean_tyre_temperature(const telemetry::TelemetryData& frame);

}
