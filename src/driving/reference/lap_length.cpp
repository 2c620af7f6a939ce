#include "driving/reference/lap_length.h"

#include "coaching/segments/lap_times.h"

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::length_tolerance_m;

void LapLength::observe(const coaching::TelemetryPoint& point, std::optional<float> lap_fraction) {
    if (last_ && point.time_s == last_->time_s) return;
    project(point, lap_fraction.value_or(0));
    // A game that tells no fraction shows it only at the line. A jump from somewhere else is far too short.
    const auto wrapped = last_ && !by_fraction_ ? length_at_wrap(*last_, point) : std::nullopt;
    if (wrapped && point.speed_kmh > 50 && *wrapped > measured_m_.value_or(0)) take(*wrapped);
    last_ = point;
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
