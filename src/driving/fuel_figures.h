#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace driving {

// He does half of it: he is told to go on with it, not to begin. Both in litres a lap
[[nodiscard]] inline bool saves_already(float saved, float to_save) { return saved > to_save / 2; }

struct FuelOutlook {
    std::string_view feasibility = "comfortable";  // "marginal", "critical", "impossible"
    float litres_short = 0, save_per_lap = 0;
    bool splash = false;    // a short stop is quicker than saving
    bool is_known = false;  // of a race with a known end, on a known burn
    bool runs_dry = false;  // before the end, if he saves nothing: more is missing than the reserve

    // So little of the reserve can neither be driven to nor named. A car that takes less than a litre a lap
    // may run dry for as little.
    [[nodiscard]] bool asks_to_save() const {
        return save_per_lap >= 0.05F || feasibility != "comfortable" || runs_dry;
    }
};

struct FuelStopPlan {
    enum class Kind : std::uint8_t { no_stop, stop, no_plan };

    Kind kind = Kind::no_plan;
    std::int32_t stop_lap = 0;   // the last one that the fuel allows
    std::int32_t first_lap = 0;  // who comes in before has to stop once more
    float litres_to_add = 0, burn_per_lap = 0;
    std::optional<float> needed;  // l to the end
    // What has to be set for the stop where the rules ration it, 0 to 1. The fuel follows it.
    std::optional<float> energy_to_set;
    std::optional<float> energy_this_lap;  // ... for who comes in now, and has to get further with it
    telemetry::Tyre tyres = telemetry::Tyre::unknown;  // to change to; unknown: the same kind again
    std::string_view called_in_for{};                  // "a puncture"; empty: by the fuel alone
};

}
