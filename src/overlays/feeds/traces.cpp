#include "overlays/feeds/traces.h"

#include "telemetry/frame/balance.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace overlays {
namespace {

constexpr std::size_t most_samples = 150;

template <class T>
void append(std::vector<T>& series, const T& sample) {
    if (series.size() == most_samples) series.erase(series.begin());
    series.push_back(sample);
}

// The radar shows no less than that, and is drawn again only for what it shows.
float to_decimetre(float metres) { return std::round(metres * 10) / 10; }

// Assetto Corsa Competizione and EVO tell a slip that is also the throttle's, and the angles beside it.
telemetry::Told<telemetry::Wheels> slide_shown(const telemetry::TelemetryData& frame) {
    const telemetry::Wheels* angles = frame.slip_angle.if_told();
    if (!angles) return slide_of(frame);
    telemetry::Wheels slide{};
    std::ranges::transform(*angles, slide.begin(), [](float angle) { return std::fabs(angle); });
    return slide;
}

// No screen shows more than this, and it halves the text that is sent fifteen times a second.
float drawn(float value) { return std::isfinite(value) ? std::round(value * 100) / 100 : 0; }

}

bool is_flat(const std::vector<float>& series) {
    return std::ranges::adjacent_find(series, std::not_equal_to()) == series.end();
}

float Traces::balance(const telemetry::TelemetryData& frame, const telemetry::Wheels& slip) {
    constexpr std::size_t remembered = 600;
    if (track_ != frame.track) {
        track_ = frame.track;
        imbalances_.clear();
    }
    // Assetto Corsa and others tell one slip for all directions: on a straight it is the throttle's, and no
    // slide.
    constexpr float corners_from = 0.3F;  // g
    if (!frame.slip_angle.is_told() && !(std::fabs(frame.g_lat) >= corners_from)) return 0;
    const float imbalance = (slip[2] + slip[3] - slip[0] - slip[1]) / 2;
    if (!std::isfinite(imbalance) || !(frame.speed >= 5)) return 0;
    if (imbalances_.size() == remembered) imbalances_.pop_front();
    imbalances_.push_back(std::fabs(imbalance));
    return imbalance / std::ranges::max(imbalances_);
}

void Traces::step(const telemetry::TelemetryData& frame) {
    // Until then every sample counts: by its lower count a page knows a new session's trace.
    const bool grows = input.steering.size() < most_samples;
    append(input.throttle, drawn(frame.throttle));
    append(input.brake, drawn(frame.brake));
    append(input.clutch, drawn(frame.clutch));
    append(input.steering, drawn(frame.steer_angle));
    append(oversteer.steering, drawn(frame.steer_angle));
    append(oversteer.g_lat, drawn(frame.g_lat));
    const telemetry::Told<telemetry::Wheels> told = slide_shown(frame);
    tells_balance = told.is_told();
    const telemetry::Wheels slip = tells_balance ? *told.if_told() : telemetry::Wheels{};
    append(oversteer.balance, drawn(balance(frame, slip)));
    append(oversteer.front_slip, {drawn(slip[0]), drawn(slip[1])});
    append(oversteer.rear_slip, {drawn(slip[2]), drawn(slip[3])});
    const bool changes = grows || !is_flat(input.steering);
    input.end += changes || !is_flat(input.throttle) || !is_flat(input.brake);
    oversteer.end += changes || !is_flat(oversteer.balance);
}

void Radar::step(const telemetry::TelemetryData& frame) {
    constexpr float least_m = 0.5F, jump_m = 50;
    if (!frame.player_world_position) return;
    const Plane here{(*frame.player_world_position)[0], (*frame.player_world_position)[2]};
    const Plane from = from_.value_or(here), way{here[0] - from[0], here[1] - from[1]};
    const float length = std::hypot(way[0], way[1]);
    if (from_ && length < least_m) return;
    const float signed_length = frame.gear < 0 ? -length : length;
    forward_ = from_ && length < jump_m ? std::optional(Plane{way[0] / signed_length, way[1] / signed_length})
                                        : std::nullopt;
    from_ = here;
}

std::optional<ProximityRadarData> Radar::proximity_radar(const Moment& now) const {
    constexpr float range_m = 30, another_level_m = 5;  // a bridge
    const auto& own = now.frame.player_world_position;
    if (!own || !forward_) return std::nullopt;
    const auto [forward_x, forward_z] = *forward_;
    const float right = names::game(now.tick.game).map_z == names::MapZ::up ? 1 : -1;
    ProximityRadarData radar;
    // Of this very frame: a tick ago every car was two metres further back.
    for (const Car& car : now.frame.opponents.opponents) {
        // A car that has left keeps its last place. One without a name is from a game that tells of the
        // others only where they are, and calls none of them active.
        const bool has_left = !car.is_active && !car.name.empty();
        const bool is_parked = car.pit_status == telemetry::CarLocation::InPitBox;
        if (has_left || is_parked || !car.world_position) continue;
        const auto apart = [&](std::size_t axis) { return (*car.world_position)[axis] - (*own)[axis]; };
        const float x = apart(0), z = apart(2);
        if (std::hypot(x, z) <= range_m && std::fabs(apart(1)) < another_level_m)
            radar.cars.push_back({car.id, to_decimetre(right * (x * forward_z - z * forward_x)),
                                  to_decimetre(x * forward_x + z * forward_z)});
    }
    return radar.cars.empty() ? std::nullopt : std::optional(std::move(radar));
}

}
