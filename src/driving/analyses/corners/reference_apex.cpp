/*
 * Finds where a reference lap was slowest between a corner's two ends, from speeds read every 5 m,
 * and tells whether that low point stands alone. The same samples are tested for depth, for one
 * short dip, and in both directions for a second low point.
 */
#include "driving/analyses/corners/reference_apex.h"

#include "coaching/segments/reference_trace.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

namespace driving {
namespace {

constexpr float step_m = 5;
constexpr std::ptrdiff_t apart = 3;  // steps, from which two low points are not the same

// Lowest has to come from these same speeds: then one sample at least passes and both ends are
// set. Low samples 4, 5 and 7 span 15 m and pass; 4, 6 and 8 span 20 m and fail.
bool is_one_short_dip(std::span<const float> speeds, float lowest) {
    std::optional<std::ptrdiff_t> first, last;
    for (std::ptrdiff_t i = 0; i < std::ssize(speeds); ++i) {
        if (speeds[static_cast<std::size_t>(i)] > lowest + 0.5F) continue;
        if (last && i - *last >= apart) return false;
        first = first.value_or(i);
        last = i;
    }
    return static_cast<float>(*last - *first) * step_m < 20;
}

// From the apex outwards
template <class Place>
bool has_rival(Place speed, Place end, float lowest) {
    float highest = lowest;
    std::ptrdiff_t steps = 0;
    for (; speed != end; ++speed) {
        // With a lowest speed of 100, a rise to 112 and a fall to 104 make a rival.
        const bool is_behind_a_rise = highest - *speed >= 0.08F * lowest;
        if (steps++ >= apart && is_behind_a_rise && *speed <= 1.15F * lowest) return true;
        highest = std::max(highest, *speed);
    }
    return false;
}

}

std::optional<ReferenceApex> reference_apex(const coaching::ReferenceTrace& lap,
                                            const names::CornerDefinition& corner) {
    const auto [from, to] = std::minmax(corner.distance_entry, corner.distance_exit);
    const float first = std::round(static_cast<float>(from) / step_m) * step_m;
    std::vector<float> speeds;
    for (float at = first; at <= static_cast<float>(to) + step_m / 2; at += step_m) {
        const auto speed = lap.speed_at(at);
        // Stopping at the first gap keeps index times step a true distance.
        if (!speed) break;
        speeds.push_back(*speed);
    }
    if (speeds.empty()) return std::nullopt;

    const auto apex = std::ranges::min_element(speeds);
    const float lowest = *apex, highest = std::ranges::max(speeds);
    return ReferenceApex{.distance = first + static_cast<float>(apex - speeds.begin()) * step_m,
                         .is_clear = lowest > 0 && highest - lowest >= 0.06F * highest
                                     && is_one_short_dip(speeds, lowest)
                                     && !has_rival(apex, speeds.end(), lowest)
                                     && !has_rival(std::reverse_iterator(apex + 1), speeds.rend(), lowest)};
}

}
