#include "driving/step/queue_context.h"

#include "base/row_for.h"
#include "coaching/queue/message_queue.h"
#include "driving/analyses/radio/formation.h"
#include "driving/readings/damage.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace driving {

using coaching::MessageQueue;
using coaching::TrackSurface;
using telemetry::LapPhase;

namespace {

// That water stands on it, only some games tell, or let their rain say it.
TrackSurface surface_of(const telemetry::SessionContext& session) {
    const bool is_flooded = session.track_grip_is_surface
                                ? session.track_grip > telemetry::wet_track_grip
                                : session.rain_intensity == telemetry::heaviest_rain;
    if (is_flooded) return TrackSurface::flooded;
    const telemetry::Road road = session.road();
    return road == telemetry::Road::wet    ? TrackSurface::wet
           : road == telemetry::Road::damp ? TrackSurface::damp
                                           : TrackSurface::dry;
}

void announce(MessageQueue& queue, TrackSurface before, TrackSurface surface, double now) {
    constexpr std::array keys{"conditions.enter_dry", "conditions.enter_damp", "conditions.enter_wet",
                              "conditions.enter_flooded"};
    const bool dries = surface < before && surface != TrackSurface::dry;
    queue.push({.key = dries ? "trackcond.trans_drying" : row_for(keys, surface),
                .priority = coaching::Priority::high,
                .expiry_s = 12,
                .category = "conditions_mode"},
               now);
}

std::optional<std::int32_t> id_of(const std::optional<Neighbour>& car) {
    return car ? std::optional(car->id) : std::nullopt;
}

std::vector<coaching::CornerZone> zones_of(const CornerList& list) {
    std::vector<coaching::CornerZone> zones;
    for (const names::CornerDefinition& corner : list.corners) {
        const std::uint32_t brake = corner.typical_brake_point;
        const std::uint32_t start =
            brake == 0 ? corner.distance_entry : std::min(brake, corner.distance_entry);
        zones.push_back({static_cast<double>(start), static_cast<double>(corner.distance_exit)});
    }
    return zones;
}

}

void QueueContext::tell(MessageQueue& queue, const std::vector<std::uint8_t>& priority_corners,
                        const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    const telemetry::Wheels* wear = frame.tyre_wear.if_told();
    queue.see({.frame_at = tick.now,
               .distance_m = frame.distance,
               .lap_length_m = tick.track.known_length().value_or(0),
               .driver_busy = frame.driver_busy(),
               .driving = !tick.in_pits && frame.speed > 30
                          && frame.game_session_status != telemetry::GameSessionStatus::Paused,
               .push_lap = tick.is_on_push_lap(),
               .race = tick.race,
               .start_is_over = Formation::is_over(tick),
               .flying_lap = tick.phase == LapPhase::HotLap,
               .lap_has_ended = untold_lap.has_value(),
               .race_or_qualifying = tick.race || tick.qualifying,
               .wet = tick.wet,
               .in_pits = tick.in_pits,
               .damaged = damage_score(frame) >= damaged_from,
               .place = tick.race ? tick.place.position : 0,
               .car_ahead = id_of(tick.place.ahead),
               .car_behind = id_of(tick.place.behind),
               .tyre_wear = wear ? std::ranges::max(*wear) : 0,
               .corner = tick.in_corner ? std::optional(tick.in_corner->corner_number) : std::nullopt,
               .priority_corners = priority_corners,
               .corners = zones_of(*tick.corners)});
    // That it is dry again is said when a lap has shown it.
    const auto taken = queue.modes.set_conditions_mode(surface_of(frame.session), tick.now);
    constexpr float worth_a_word = 0.5F;  // laps
    if (taken && *taken != TrackSurface::dry && tick.laps_to_go.value_or(1) >= worth_a_word)
        announce(queue, surface, *taken, tick.now);
    const auto lap = std::exchange(untold_lap, std::nullopt);
    if (lap && !frame.on_wet_compound()
        && queue.modes.check_post_wet_release(lap->time, lap->is_clean, lap->best))
        announce(queue, surface, TrackSurface::dry, tick.now);
    queue.set_in_battle(tick.close_battle);
}

void QueueContext::learn(const MessageQueue& queue) {
    asked_to_save_at = queue.asked_to_save_at();
    asked_to_save_fuel = queue.asked_to_save_fuel();
    surface = queue.modes.surface.value_or(TrackSurface::dry);
}

}
