/*
 * Sorts the track temperature into bands and names the band, at first and again when it is at
 * least 5 degrees from the last value taken into told_. Between two lines rest_ has to run out.
 */
#include "driving/analyses/strategy/track_temperature.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <utility>

namespace driving {
namespace {

struct Band {
    std::int32_t from;  // °C
    std::string_view name;
};
// From hot to cold, as the search takes the first band that fits: 33 is warm. The last one fits
// any number, so the search always finds one.
constexpr std::array<Band, 5> bands{{{36, "hot"},
                                     {31, "warm"},
                                     {20, "optimal"},
                                     {15, "cool"},
                                     {std::numeric_limits<std::int32_t>::min(), "cold"}}};

}

bool TrackTemperature::matters(const Tick& tick) {
    return tick.analysis_enabled && (tick.frame.lap_number < 3 || tick.frame.session.is_practice());
}

void TrackTemperature::judge(const Tick& tick, Lines& lines) {
    constexpr std::int32_t noticeable = 5;
    const auto& temperature = tick.frame.session.track_temp;
    if (!temperature || !rest_.is_due(tick.now)) return;
    if (told_ && std::abs(*temperature - *told_) < noticeable) return;
    // Stored even if nothing is said, so a quiet start at 25 still leads to a line at 30.
    const bool is_first = !std::exchange(told_, *temperature);
    const Band& band = *std::ranges::find_if(bands, [&](const Band& b) { return *temperature >= b.from; });
    if (is_first && band.name == "optimal") return;  // nothing to do about it
    rest_.start(tick.now);
    lines.add(
        {.key = fmt::format("tracktemp.{}", band.name), .priority = coaching::Priority::low, .expiry_s = 7});
}

}
