#include "overlays/feeds/lap.h"

#include "base/numbers.h"
#include "coaching/queue/reference_times.h"
#include "coaching/segments/reference_trace.h"
#include "driving/reference/live_track.h"
#include "names/track_identity.h"
#include "settings/settings.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace overlays {
namespace {

constexpr std::size_t pieces = 11;

std::optional<std::int32_t> milliseconds(std::optional<double> seconds) {
    return seconds ? plausible(saturated<std::int32_t>(std::round(*seconds * 1000))) : std::nullopt;
}

std::optional<std::int32_t> best_lap_ms(const Moment& now) {
    const auto& stored = now.track.references.best;
    const auto of_session = plausible(now.frame.opponents.player_best_lap_time_ms);
    return of_session || !stored ? of_session : milliseconds(stored->best_lap_time);
}

// Where nobody tells it, as long as the best lap was. 0: not known
float lap_length(const Moment& now) {
    const auto& best = now.track.references.trace;
    return now.driving.track_length_m > 0 || !best ? now.driving.track_length_m : best->length();
}

// Over the finish line where need be. None: it lies behind, and the lap's length is not known.
std::optional<float> metres_to(const Moment& now, float place) {
    const float ahead = place - now.frame.distance, length = lap_length(now);
    if (ahead >= 0) return ahead;
    return length > 0 && ahead < 0 ? std::optional(ahead + length) : std::nullopt;
}

std::string name_of(const Moment& now, const names::CornerDefinition& corner) {
    return tracks::corner_label(now.texts, corner, now.tick.settings->coaching.corner_naming);
}

}

// At some tracks a game's clock begins anew up to two seconds before the distance does.
void LiveDelta::follow_start(const telemetry::TelemetryData& frame, float lap_length) {
    constexpr float latest_ms = 5000;
    const float before = std::exchange(distance_, frame.distance);
    if (!(before > frame.distance + lap_length / 2)) return;
    const float since_ms = frame.speed > 0 ? frame.distance / frame.speed * 3600 : 0;
    const float clock_ms = static_cast<float>(frame.current_lap_time_ms) - since_ms;
    clock_at_start_ms_ = clock_ms < latest_ms ? clock_ms : 0;
}

std::optional<std::int32_t> LiveDelta::measure(const Moment& now) {
    const telemetry::TelemetryData& frame = now.frame;
    follow_start(frame, lap_length(now));
    if (frame.is_in_pit_lane || frame.is_in_pit) return std::nullopt;
    // Some games measure against a lap of this session alone, and leave 0 where there is none.
    const std::int32_t* told = frame.delta_to_best_ms.if_told();
    if (told && (*told != 0 || plausible(frame.opponents.player_best_lap_time_ms))) return *told;
    const auto& best = now.track.references.trace;
    // A race's first lap may count from the green light, long before the line, and one out of the garage from
    // there.
    const bool is_comparable =
        frame.session.is_race() ? frame.lap_number > 1 : now.tick.phase != telemetry::LapPhase::OutLap;
    if (!best || !best->times_by_clock() || !is_comparable || frame.current_lap_time_ms <= 0
        || !(frame.distance >= 0))
        return std::nullopt;
    const coaching::ReferenceTimes& times = *best->times_by_clock();
    const double behind = (frame.current_lap_time_ms - clock_at_start_ms_) / 1000 - times.at(frame.distance);
    // At the line, the lap's clock and its distance do not start again in the same frame.
    if (std::fabs(behind) > times.points.back().time_s / 2) return ms_;
    return saturated<std::int32_t>(behind * 1000);
}

void LiveDelta::step(const Moment& now) {
    ms_ = measure(now);
    const float fraction = now.frame.normalized_position.value_or(now.frame.distance / lap_length(now));
    if (!ms_ || !(fraction >= 0 && fraction <= 1)) return at_piece_starts_.clear();
    const std::size_t begun = std::min(static_cast<std::size_t>(fraction * pieces) + 1, pieces);
    if (begun + 1 < at_piece_starts_.size()) at_piece_starts_.assign(1, 0);  // a new lap
    at_piece_starts_.resize(begun, static_cast<float>(*ms_) / 1000);
}

std::optional<LiveDeltaData> LiveDelta::delta(const Moment& now) const {
    if (!ms_) return std::nullopt;
    LiveDeltaData data{
        *ms_, *ms_ > 0, now.frame.is_valid_lap, now.frame.current_lap_time_ms, best_lap_ms(now), {}};
    for (std::size_t piece = 0; piece < at_piece_starts_.size(); ++piece) {
        const bool is_running = piece + 1 == at_piece_starts_.size();
        const float at_end = is_running ? static_cast<float>(*ms_) / 1000 : at_piece_starts_[piece + 1];
        data.points.push_back(
            {(static_cast<float>(piece) + 0.5F) / pieces, at_end - at_piece_starts_[piece]});
    }
    return data;
}

std::optional<SectorComparisonData> sector_comparison(const Moment& now) {
    SectorComparisonData data{now.frame.sector_index, {}};
    for (const driving::SectorTime& sector : now.driving.sectors)
        data.sectors.push_back({milliseconds(sector.time), milliseconds(sector.best)});
    const auto is_known = [](const SectorTimes& sector) { return sector.time_ms || sector.best_ms; };
    return std::ranges::any_of(data.sectors, is_known) ? std::optional(data) : std::nullopt;
}

std::optional<CornerNameData> corner_name(const Moment& now) {
    const auto* corner = tracks::corner_to_name_at(now.track.corners->corners, now.frame.distance);
    if (!corner || now.frame.is_in_pit_lane) return std::nullopt;
    return CornerNameData{corner->corner_number, name_of(now, *corner)};
}

std::optional<CornerApproachData> corner_approach(const Moment& now) {
    const names::CornerDefinition* next = nullptr;
    float nearest = 400;  // m: further away it is not being approached yet
    for (const names::CornerDefinition& corner : now.track.corners->corners) {
        const auto ahead = metres_to(now, static_cast<float>(corner.distance_apex));
        if (!ahead || *ahead >= nearest) continue;
        nearest = *ahead;
        next = &corner;
    }
    if (!next || now.frame.is_in_pit_lane) return std::nullopt;
    CornerApproachData data{next->corner_number, name_of(now, *next), nearest, {}, {}};
    // Until he has a lap in this car, the list has the figures of another one.
    if (!now.track.references.gears) return data;
    if (next->typical_apex_speed > 0) data.apex_speed = next->typical_apex_speed;
    if (next->gear_at_apex > 0) data.gear = next->gear_at_apex;
    return data;
}

std::optional<BrakePointData> brake_point_marker(const Moment& now) {
    constexpr float seen_from = 200;  // m
    const driving::References& references = now.track.references;
    const auto best = references.trace ? references.trace->speed_at(now.frame.distance) : std::nullopt;
    // From the grid, out of the pits or behind a safety car he brakes much later than on his best lap.
    const bool is_slow = now.frame.speed < 0.8F * best.value_or(0);
    std::optional<float> nearest;
    for (const database::BrakePointRow& point : references.brake_points.points) {
        const auto ahead = metres_to(now, point.distance);
        if (is_slow && ahead <= seen_from) continue;
        if (ahead && (!nearest || ahead < nearest)) nearest = ahead;
    }
    if (!nearest || now.frame.is_in_pit_lane) return std::nullopt;
    return BrakePointData{*nearest, now.driving.last_brake_offset_m};
}

}
