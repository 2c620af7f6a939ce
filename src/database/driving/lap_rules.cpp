/*
 * Decides which laps count for learning, for results and for their sectors, and whether sector
 * times fit their lap. The rules for laps build on each other: a timed lap is a flying lap with a
 * time, and results take those and valid, timed first laps.
 */
#include "database/driving/lap_rules.h"

#include "database/driving/sessions_and_laps.h"
#include "telemetry/story/drive_events.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace database {

bool is_clean_timed_lap(const LapData& lap) {
    return is_clean_flying_lap(lap) && lap.lap_time > 0 && std::isfinite(lap.lap_time);
}

bool is_clean_flying_lap(const LapData& lap) {
    // What makes a pit lap is decided by DrivenLap alone, from these two values.
    const telemetry::DrivenLap driven{.start_speed = lap.start_speed,
                                      .visited_pit_lane = lap.visited_pit_lane};
    return lap.is_valid && !lap.excluded_from_coaching && !driven.is_pit_lap();
}

bool counts_in_results(const LapData& lap) {
    return is_clean_timed_lap(lap)
           || (lap.is_valid && lap.lap_time > 0 && lap.exclusion_reason == "first_lap");
}

bool lends_sectors(const LapData& lap) {
    return !lap.excluded_from_coaching || lap.exclusion_reason == "pit_lap"
           || lap.exclusion_reason == "first_lap";
}

bool has_all_times(const LapData& lap) {
    return lap.lap_time > 0 && lap.sector_1 > 0 && lap.sector_2 > 0 && lap.sector_3 > 0;
}

std::optional<double> plausible_sector(std::optional<double> sector, double lap_time) {
    // The upper bound is strict: in a lap of 90 s a sector of 2.0 s passes and one of 90 s does
    // not.
    return sector && std::isfinite(*sector) && *sector >= 2.0 && *sector < lap_time ? sector : std::nullopt;
}

bool sector_times_consistent(const SectorTimes& sectors, double lap_time) {
    // This comes first, so with one sector missing the others are not checked at all.
    if (!std::ranges::all_of(sectors, [](const auto& sector) { return sector.has_value(); })) return true;
    double sum = 0;
    for (const auto& sector : sectors) {
        if (!plausible_sector(sector, lap_time)) return false;
        sum += *sector;
    }
    // The sum may be off by 1.5 %: for a lap of 100 s, about 98.5 to 101.5 s.
    return std::abs(sum - lap_time) <= 0.015 * std::abs(lap_time);
}

double mean(std::span<const double> values) {
    if (values.empty()) return 0;
    return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

double standard_deviation(std::span<const double> values) {
    if (values.empty()) return 0;
    const double middle = mean(values);
    double squares = 0;
    for (const double value : values) squares += (value - middle) * (value - middle);
    // For 1 and 3 the mean is 2 and the squares add up to 2, so the result is 1.
    return std::sqrt(squares / static_cast<double>(values.size()));
}

}
