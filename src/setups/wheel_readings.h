#pragma once
#include "setups/axles.h"
#include "telemetry/frame/telemetry_data.h"

namespace setups {

// Of the core; of the surface where the game tells no other. 0: neither.
[[nodiscard]] inline PerWheel<float> tyre_temperatures(const telemetry::TelemetryData& frame) {
    PerWheel<float> temps{};
    std::ranges::transform(
        frame.tyre_core_temp, frame.tyre_surface_temp, temps.begin(),
        [](float core, float surface) { return core > 0 ? core : std::fmax(surface, 0.0F); });
    return temps;
}

}
