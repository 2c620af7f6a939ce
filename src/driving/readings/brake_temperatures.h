#pragma once
#include "names/car_class.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace driving {

// Of the discs, °C. A brake that was hot or critical has recovered only well below.
struct AxleBrakeTemperatures {
    float cold, optimal_min, optimal_max, hot, critical, hot_recovery, critical_recovery;
};
struct BrakeTemperatures {
    AxleBrakeTemperatures front, rear;
};
inline constexpr BrakeTemperatures usual_brakes{{200, 300, 650, 700, 850, 600, 700},
                                                {150, 250, 660, 700, 820, 600, 720}};

// `told`: by the game, which knows better than any table. None for formula cars of others, whose carbon discs
// work where steel burns.
[[nodiscard]] std::optional<BrakeTemperatures> brake_temperatures_of(
    names::GameKind game, names::CarClass car_class,
    const std::optional<telemetry::WorkingTemperatures>& told = {});

}
