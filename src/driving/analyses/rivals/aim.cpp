#include "driving/analyses/rivals/aim.h"

#include "driving/readings/tyre_temperatures.h"

#include <tuple>

namespace driving {

float tyre_fitness(const Tick& tick) {
    const auto temperature = mean_tyre_temperature(tick.frame);
    const TyreTemperatures window = tyre_temperatures_now(tick.frame, tick.game);
    if (!temperature || (*temperature >= window.cold && *temperature <= window.optimal_max)) return 1;
    if (*temperature < window.cold) return 0.7F;
    return *temperature <= window.critical ? 0.85F : *temperature <= window.critical + 10 ? 0.7F : 0.5F;
}

bool may_attack(const Tick& tick) {
    constexpr float within_reach_s = 2, under_attack_s = 0.5F;
    const auto& [ahead, behind] = std::tie(tick.place.ahead, tick.place.behind);
    return ahead && ahead->gap < within_reach_s && !(behind && behind->gap < under_attack_s)
           && tyre_fitness(tick) >= spent_tyres;
}

bool has_chaser(const Tick& tick) {
    constexpr float within_reach_s = 5;
    return tick.place.behind && tick.place.behind->gap < within_reach_s;
}

}
