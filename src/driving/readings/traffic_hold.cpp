/*
 * Works out how many seconds ahead the nearest car is, from its place on the lap and the driver's
 * best lap time. Cars up to half a lap ahead count, except those within a band of about a metre.
 * Only when no car can be placed does the game's own gap decide, and then only in a race.
 */
#include "driving/readings/traffic_hold.h"

#include "base/log.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace driving {
namespace {

constexpr float close_s = 0.6F;

bool may_hold_up(const telemetry::OpponentData& car) {
    return car.is_active && std::isfinite(car.lap_distance) && car.is_on_track();
}

}

bool TrafficHold::step(const telemetry::TelemetryData& frame, float track_length, Instant now) {
    // On 5000 m this is 0.0002. The lower bound keeps a length of 0 from being divided by.
    const float band = 1 / std::max(track_length, 1.0F);  // laps
    std::optional<float> ghost;
    const float lap_s = static_cast<float>(frame.opponents.player_best_lap_time_ms.value_or(0)) / 1000;
    const bool knows_place =
        frame.normalized_position && std::isfinite(*frame.normalized_position) && lap_s > 0;
    bool sees_cars = false;
    float nearest = std::numeric_limits<float>::infinity();  // s ahead
    for (const telemetry::OpponentData& car : frame.opponents.opponents) {
        if (!knows_place || !may_hold_up(car)) continue;
        sees_cars = true;
        float ahead = car.lap_distance - *frame.normalized_position;
        // Takes the shorter way round across the line: a car at 0.01 and the driver at 0.99 give
        // -0.98, then 0.02, which is 1.8 s on a lap of 90 s.
        if (ahead > 0.5F) ahead -= 1;
        if (ahead <= -0.5F) ahead += 1;
        if (ahead > band)
            nearest = std::min(nearest, ahead * lap_s);
        else if (ahead > 0)
            ghost = std::min(ahead, ghost.value_or(band));
    }
    if (ghost && ghost_log_.is_due(now))
        log_info(
            "[TRAFFIC] CVX-4173 ghost band suppressed a car {:.5f} ahead on {} (band {:.5f}, {:.2f} of the "
            "band)",
            *ghost, frame.track, band, *ghost / band);
    // Cars behind or within the band count as seen, too, so the gap below cannot overrule known
    // places.
    if (sees_cars) return nearest <= close_s;
    const float gap = frame.opponents.gap_to_ahead.value_or(0);
    return frame.session.is_race() && gap > 0 && gap <= close_s;
}

}
