#include "driving/readings/tyre_wear.h"

#include "driving/readings/wheel_readings.h"

#include <algorithm>

namespace driving {

void TyreWear::add_lap(std::int32_t lap, const telemetry::Wheels& wear) {
    if (!laps_.empty() && mean_of_wheels(wear) < mean_of_wheels(laps_.back().wear) - 1)
        laps_.clear();  // another set
    if (laps_.empty()) first_lap_ = lap;
    if (laps_.size() == 3) laps_.pop_front();
    laps_.push_back({lap, wear});
}

std::optional<float> TyreWear::per_lap() const {
    if (laps_.empty()) return std::nullopt;
    const float worn = mean_of_wheels(laps_.back().wear) - mean_of_wheels(laps_.front().wear);
    const std::int32_t laps = laps_.back().number - laps_.front().number;
    return worn > 0 && laps >= 2 ? std::optional(worn / static_cast<float>(laps)) : std::nullopt;
}

std::optional<int> TyreWear::laps_left() const {
    if (!per_lap()) return std::nullopt;
    const auto& [before, then] = laps_.front();
    const auto& [lap, now] = laps_.back();
    float least = 1000;
    for (std::size_t wheel = 0; wheel < now.size(); ++wheel)
        if (const float worn = now[wheel] - then[wheel]; worn > 0)
            least = std::min(least, (worn_out_tyre - now[wheel]) * static_cast<float>(lap - before) / worn);
    return static_cast<int>(std::max(least, 0.0F));
}

bool TyreWear::last(std::optional<float> laps_to_go) const {
    const auto left = laps_left();
    return left && laps_to_go && static_cast<float>(*left) >= *laps_to_go;
}

}
