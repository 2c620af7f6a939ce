/*
 * Cuts a lap into segments by its corners, and turns frames into the points that are timed against
 * them. Corners should pass through fit_into_lap first, which sorts and trims them, because
 * rebuild_segments gives up the whole list when one is out of order.
 */
#include "coaching/segments/segment.h"

#include "telemetry/frame/session_codes.h"
#include "telemetry/frame/telemetry_data.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace coaching {

namespace {

// A damp track is not yet wet, but its pedal traces say little about a dry lap.
bool counts_in_wet(const telemetry::TelemetryData& frame) {
    return frame.is_wet()
           || (frame.session.track_grip_is_surface && frame.session.track_grip >= telemetry::damp_track_grip);
}

}

// Name, direction and way_out_m are left out on purpose: SegmentTimer::set_layout keeps its
// references when only those differ.
bool Segment::has_bounds_of(const Segment& other) const {
    return std::tie(start_m, entry_m, apex_m, end_m, corner_number)
           == std::tie(other.start_m, other.entry_m, other.apex_m, other.end_m, other.corner_number);
}

std::vector<TimingCorner> fit_into_lap(std::vector<TimingCorner> corners, double length_m) {
    std::ranges::stable_sort(corners, {}, &TimingCorner::entry_m);
    std::vector<TimingCorner> fitted;
    for (TimingCorner& corner : corners) {
        if (corner.exit_m < corner.entry_m) corner.exit_m = length_m;  // it goes over the line
        // With the last exit at 800, a corner from 750 to 900 becomes 800 to 900. One from 700 to
        // 790 has nothing left and is dropped below.
        corner.entry_m = std::max(corner.entry_m, fitted.empty() ? 0 : fitted.back().exit_m);
        corner.exit_m = std::min(corner.exit_m, length_m);
        if (corner.exit_m <= corner.entry_m) continue;
        // Trimming may have left the apex outside. The clamp needs entry before exit, so it comes
        // after the check above.
        corner.apex_m = std::clamp(corner.apex_m, corner.entry_m, corner.exit_m);
        fitted.push_back(std::move(corner));
    }
    return fitted;
}

std::vector<Segment> rebuild_segments(std::span<const TimingCorner> corners, double length_m) {
    constexpr double farthest_out_m = 100;
    if (corners.empty() || !std::isfinite(length_m) || length_m <= 0) return {};
    std::vector<Segment> segments;
    double start_m = 0;
    for (const auto& [name, number, entry_m, apex_m, exit_m, turns_right] : corners) {
        if (!std::ranges::is_sorted(std::array{start_m, entry_m, apex_m, exit_m, length_m})) return {};
        // start_m is still the exit of the corner before. With that at 800, a next entry at 1200
        // gives 900, and one at 850 gives 850.
        if (!segments.empty()) segments.back().way_out_m = std::min(entry_m, start_m + farthest_out_m);
        segments.push_back({name, start_m, entry_m, apex_m, exit_m, number, turns_right});
        start_m = exit_m;
    }
    // There is thus one segment more than corners. It has no length when the last corner ends at
    // the line, and then contains no distance.
    segments.push_back({"To line", start_m, start_m, length_m, length_m});
    return segments;
}

TelemetryPoint telemetry_point_snapshot(const telemetry::TelemetryData& frame) {
    return {.time_s = frame.timestamp,
            .distance_m = frame.distance,
            .speed_kmh = frame.speed,
            .brake = frame.brake,
            .throttle = frame.throttle,
            .rpm = frame.rpms,
            .lateral_g = frame.g_lat,
            .gear = frame.gear,
            .position = frame.player_world_position,
            .wet = counts_in_wet(frame)};
}

// The point at from_s is in, the one at before_s is not. The result is a view and goes stale when
// the samples behind it change.
Points points_between(Points points, double from_s, double before_s) {
    const auto first = std::ranges::lower_bound(points, from_s, {}, &TelemetryPoint::time_s);
    return {first, std::ranges::lower_bound(first, points.end(), before_s, {}, &TelemetryPoint::time_s)};
}

}
