#pragma once
#include "names/games.h"

namespace driving {

// Of the discs, °C. A brake that was hot or critical has recovered only well below.
struct AxleBrakeTemperatures {
    float cold, optimal_min, optimal_max, hot, critical, hot_recovery, critical_recovery;
};
struct BrakeTemperatures {
    AxleBrakeTemperatures front, rear;
};

[[nodiscard]] constexpr BrakeTemperatures brake_temperatures_of(names::GameKind game) {
    constexpr AxleBrakeTemperatures front{200, 300, 650, 700, 850, 600, 700};
    AxleBrakeTemperatures rear{150, 250, 660, 700, 820, 600, 720};
    if (game == names::GameKind::LMU) rear = front;
    if (game == names::GameKind::ACEvo) {
        rear.cold = 120;
        rear.optimal_min = 140;
    }
    return {front, rear};
}

}
