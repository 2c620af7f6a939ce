/*
 * Watches rain and wetness during a race and reports when a level crosses a threshold. Both run
 * through the same steps in judge(), each with its own Watched and its own function that compares
 * the level last told with the present one. Because the comparison is with what was told, a slow
 * change is noticed as well as a sudden one.
 */
#include "driving/analyses/strategy/weather_changes.h"

#include <cmath>

namespace driving {

using coaching::Priority;

namespace {

constexpr double old_news_s = 60;  // then he has seen it himself
constexpr float raining = 0.2F, dry_air = 0.1F, heavy_rain = 0.6F, wet_track = 0.6F, dry_track = 0.3F;

struct Change {
    std::string_view key;
    Priority priority = Priority::high;
};

std::optional<Change> change_of_rain(float before, float now) {
    if ((now >= raining && before < raining) || (now > heavy_rain && before <= heavy_rain))
        return Change{now > heavy_rain ? "weather.rain_start_heavy" : "weather.rain_start_light"};
    // The gap between 0.1 and 0.2 keeps a wavering level quiet: from 0.5 down to 0.15 nothing is
    // said, at 0.05 the rain has stopped.
    if (now < dry_air && before >= raining) return Change{"weather.rain_stop", Priority::medium};
    return std::nullopt;
}

std::optional<Change> change_of_track(float before, float now) {
    if (now < dry_track && before >= dry_track) return Change{"weather.track_drying"};
    if (now > wet_track && before <= wet_track) return Change{"weather.track_wet"};
    return std::nullopt;
}

}

bool WeatherChanges::matters(const Tick& tick) {
    constexpr float worth_a_word = 0.5F;  // laps
    return tick.race && tick.laps_to_go.value_or(1) >= worth_a_word
           && (tick.analysis_enabled || tick.phase == telemetry::LapPhase::OutLap);
}

void WeatherChanges::judge(const Tick& tick, Lines& lines) {
    const auto look = [&](Watched WeatherChanges::*kind, const std::optional<float>& level, auto change_of) {
        Watched& watched = this->*kind;
        if (!level || !std::isfinite(*level) || !watched.rest.is_due(tick.now)) return;
        // The first level only serves as the reference, so the weather at the start is no change.
        if (!watched.told) watched.told = level;
        const auto change = change_of(*watched.told, *level);
        if (!change) return watched.since.reset();
        if (!watched.since) watched.since = tick.now;
        // A change first seen at 100 s and still not told after 160 s silently becomes the new
        // reference.
        if (tick.now - *watched.since > old_news_s) {
            watched.told = level;
            return;
        }
        watched.rest.start(tick.now);
        // Only the callback moves `told`; until it has run, the same change is found again after
        // the rest. It holds a copy of the level, so it does not depend on this tick's frame.
        lines.add({.key = std::string(change->key), .priority = change->priority},
                  [kind, level](WeatherChanges& self) {
                      (self.*kind).told = level;
                      (self.*kind).since.reset();
                  });
    };
    look(&WeatherChanges::rain_, tick.frame.session.rain_level, change_of_rain);
    look(&WeatherChanges::wetness_, tick.frame.session.wetness, change_of_track);
}

}
