/*
 * Collects forecasts by the minute that they are for and reads from them how soon rain may come.
 * Each step drops the minutes that have passed, writes new forecasts over older ones for the same
 * minute, and walks through the rest in order of time.
 */
#include "driving/readings/rain_forecast.h"

#include <algorithm>
#include <cmath>

namespace driving {

RainToCome RainForecast::step(const telemetry::SessionContext& session, double now) {
    constexpr std::int32_t drizzle = 1, heavy = 3, soon = 10;  // minutes
    constexpr std::int32_t surely_heavy = 4;                   // so long before
    const auto& clock_ms = session.session_elapsed_ms;
    const double seconds = clock_ms && std::isfinite(*clock_ms) ? double{*clock_ms} / 1000 : now;
    const auto minute = static_cast<std::int32_t>(std::clamp(seconds / 60, 0.0, 1e6));
    if (minute < minute_) by_minute_.clear();  // it has begun anew
    minute_ = minute;
    by_minute_.erase(by_minute_.begin(), by_minute_.upper_bound(minute));
    if (session.rain_in_30min) by_minute_[minute + 30] = *session.rain_in_30min;
    if (session.rain_in_10min) by_minute_[minute + soon] = *session.rain_in_10min;

    RainToCome coming;
    std::int32_t before = minute;  // the last minute that is known
    for (const auto& [at, rain] : by_minute_) {
        const auto reach = [&](float& soonest_s, std::int32_t minute_of_it) {
            soonest_s = std::min(soonest_s, 60 * static_cast<float>(minute_of_it - minute));
        };
        if (rain >= drizzle) reach(coming.rain_in_s, at);
        // Rain may begin in any minute after the last one known. At minute 20, with 30 dry and
        // drizzle at 50, `rain_in_s` is 1800 but `dry_for_s` only 660.
        if (rain >= drizzle) reach(coming.dry_for_s, before + 1);
        if (rain > drizzle) reach(coming.slicks_for_s, before + 1);
        // Up to ten minutes ahead a 3 is enough; further off it takes a 4.
        if (rain >= (at - minute > soon ? surely_heavy : heavy)) reach(coming.heavy_rain_in_s, at);
        before = at;
    }
    return coming;
}

}
