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

// None for formula cars, whose carbon discs work where others burn.
[[nodiscard]] constexpr std::optional<BrakeTemperatures> brake_temperatures_of(names::GameKind game,
                                                                               names::CarClass car_class) {
    if (game == names::GameKind::F1 || car_class == names::CarClass::formula) return std::nullopt;
    constexpr AxleBrakeTemperatures front{200, 300, 650, 700, 850, 600, 700};
    AxleBrakeTemperatures rear{150, 250, 660, 700, 820, 600, 720};
    if (game == names::GameKind::LMU) rear = front;
    if (game == names::GameKind::ACEvo) {
        rear.cold = 120;
        rear.optimal_min = 140;
    }
    return BrakeTemperatures{front, rear};
}

}
