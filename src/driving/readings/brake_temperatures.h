#pragma once
#include "names/car_class.h"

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

// None for formula cars, whose carbon discs work where others burn.
[[nodiscard]] std::optional<BrakeTemperatures> brake_temperatures_of(names::GameKind game,
                                                                     names::CarClass car_class);

}
