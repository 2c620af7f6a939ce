#include "driving/reference/lap_length.h"

#include "coaching/segments/lap_times.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::length_tolerance_m;

void LapLength::observe(const coaching::TelemetryPoint& point, std::optional<float> lap_fraction) {
    if (last_ && point.time_s == last_->time_s) return;
    project(point, lap_fraction.value_or(0));
    if (last_ && !by_fraction_) follow_line(*last_, point);
    last_ = point;
}

// A game that tells no fraction shows it only at the line. A jump from somewhere else is far too short, and
// who comes from the grid has driven too far.
void LapLength::follow_line(const coaching::TelemetryPoint& before, const coaching::TelemetryPoint& point) {
    if (before.distance_m - point.distance_m <= coaching::widest_gap_m) return;
    const auto driven_m = length_at_wrap(before, point);
    const bool crosses = driven_m && point.speed_kmh > 50;
    const bool is_whole = std::exchange(began_at_line_, crosses);
    if (!crosses || is_whole < measured_whole_lap_) return;
    constexpr double longest_grid = 0.1;  // of a lap
    const double least_m = measured_m_.value_or(0) * (is_whole > measured_whole_lap_ ? 1 - longest_grid : 1);
    if (*driven_m <= least_m) return;
    measured_whole_lap_ = is_whole;
    take(*driven_m);
}

void LapLength::project(const coaching::TelemetryPoint& point, double fraction) {
    constexpr std::size_t enough = 5;
    const bool is_in_band = fraction > 0.05 && fraction < 0.95 && point.distance_m > 0;
    if (!is_in_band
        || (!estimates_.empty()
            && (point.time_s < estimates_.back().time_s || fraction < estimates_.back().fraction)))
        estimates_.clear();
    if (!is_in_band || (!estimates_.empty() && fraction == estimates_.back().fraction)) return;
    if (estimates_.size() == enough) estimates_.erase(estimates_.begin());
    estimates_.push_back({point.time_s, fraction, point.distance_m / fraction});
    const auto [least, most] = std::ranges::minmax(estimates_, {}, &Estimate::length_m);
    if (estimates_.size() < enough || most.length_m - least.length_m > 1) return;
    by_fraction_ = true;
    take((least.length_m + most.length_m) / 2);
}

// Every change of the length costs all best segments.
void LapLength::take(double length_m) {
    if (!measured_m_ || std::fabs(length_m - *measured_m_) > length_tolerance_m) measured_m_ = length_m;
}

double LapLength::metres(std::optional<float> nominal) const {
    const bool holds = nominal && (!measured_m_ || std::fabs(*measured_m_ - *nominal) <= length_tolerance_m);
    return holds ? *nominal : measured_m_.value_or(0);
}

}
