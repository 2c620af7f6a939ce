#include "database/driving/lap_rules.h"

#include "database/driving/sessions_and_laps.h"

#include <algorithm>
#include <cmath>

namespace database {

bool is_clean_timed_lap(const LapData& lap) {
    return lap.is_valid && !lap.excluded_from_coaching && !lap.visited_pit_lane && lap.lap_time > 0
           && std::isfinite(lap.lap_time) && !(lap.start_speed > 0 && lap.start_speed < 50);
}

std::optional<double> plausible_sector(std::optional<double> sector, double lap_time) {
    return sector && std::isfinite(*sector) && *sector >= 2.0 && *sector < lap_time ? sector : std::nullopt;
}

bool sector_times_consistent(const SectorTimes& sectors, double lap_time) {
    if (!std::ranges::all_of(sectors, [](const auto& sector) { return sector.has_value(); })) return true;
    double sum = 0;
    for (const auto& sector : sectors) {
        if (!plausible_sector(sector, lap_time)) return false;
        sum += *sector;
    }
    return std::abs(sum - lap_time) <= 0.015 * std::abs(lap_time);
}

}
