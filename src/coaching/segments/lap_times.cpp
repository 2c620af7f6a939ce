/*
 * Derives times along a lap from telemetry points: when the line was crossed, and how long the car
 * took to each distance. lap_line_crossings finds start and finish, lap_profile measures from that
 * start, and segment_boundary_times reads a segment's times from such a profile. complete_edges
 * gives a lap that begins or ends a little off the line a point exactly on it, which
 * lap_line_crossings then counts as a crossing.
 */
#include "coaching/segments/lap_times.h"

#include <algorithm>
#include <cmath>

namespace coaching {

namespace {

// The longest stretch, in metres, that may be filled in from speed alone.
constexpr double farthest_edge_m = 40;

double mean_speed(const TelemetryPoint& a, const TelemetryPoint& b) {  // m/s
    // Halves the sum and turns km/h into m/s at once: 180 and 180 give 360 / 7.2 = 50 m/s.
    return (double{a.speed_kmh} + double{b.speed_kmh}) / 7.2;
}

std::optional<double> time_to_cover(double metres, const TelemetryPoint& a, const TelemetryPoint& b) {
    const double step_m = b.distance_m - a.distance_m;
    const bool drives = a.speed_kmh > 0 && b.speed_kmh > 0 && std::isfinite(mean_speed(a, b));
    if (!drives || step_m < 0 || step_m > widest_gap_m || metres <= 0 || metres > farthest_edge_m)
        return std::nullopt;
    return metres / mean_speed(a, b);
}

TelemetryPoint moved(TelemetryPoint point, double time_s, double distance_m) {
    point.time_s = time_s;
    point.distance_m = distance_m;
    // The position was measured elsewhere than the new distance, so it must not go along; speed
    // and the rest are kept.
    point.position.reset();
    return point;
}

// Needs at least two points. A lap that stops short is extended to the line; one that runs past it
// within the tolerance is cut there; others stay as they are.
void complete_end(std::vector<TelemetryPoint>& lap, double length_m) {
    const TelemetryPoint last = lap.back();
    if (const auto seconds = time_to_cover(length_m - last.distance_m, lap[lap.size() - 2], last))
        return lap.push_back(moved(last, last.time_s + *seconds, length_m));
    if (last.distance_m <= length_m || last.distance_m > length_m + length_tolerance_m) return;
    const auto before = std::find_if(
        lap.rbegin(), lap.rend(), [&](const TelemetryPoint& point) { return point.distance_m < length_m; });
    if (before == lap.rend()) return;
    // The base of a reverse iterator is the element after it, here the first point of the final
    // stretch at or past the line. It is copied because the erase below removes it.
    const TelemetryPoint after = *before.base();
    // With points at 4990 m and 5010 m and a length of 5000 m the share is 0.5, so the time lies
    // midway.
    const double share = (length_m - before->distance_m) / (after.distance_m - before->distance_m);
    const double time_s = std::lerp(before->time_s, after.time_s, share);
    lap.erase(before.base(), lap.end());
    lap.push_back(moved(after, time_s, length_m));
}

}

std::optional<double> crossing_time(const TelemetryPoint& before, const TelemetryPoint& after,
                                    double length_m) {
    // With a length of 5000 m, 4990 m before and 10 m after leave 10 m of a 20 m span, so the line
    // was crossed halfway between the two times. A point already past the length counts as on the
    // line.
    const double remaining_m = std::max(length_m - before.distance_m, 0.0),
                 span_m = remaining_m + after.distance_m;
    if (before.distance_m > length_m + length_tolerance_m || after.distance_m < 0 || span_m > widest_gap_m)
        return std::nullopt;
    // Both points on the line would make this 0 / 0.
    return span_m == 0 ? after.time_s : std::lerp(before.time_s, after.time_s, remaining_m / span_m);
}

std::optional<LineCrossings> lap_line_crossings(Points lap, double length_m) {
    if (!std::isfinite(length_m) || length_m <= 0 || lap.size() < 2) return std::nullopt;
    std::vector<double> times;
    const auto cross = [&](double time_s) {
        // Crossings less than a nanosecond apart are one.
        if (times.empty() || time_s - times.back() >= 1e-9) times.push_back(time_s);
    };
    const TelemetryPoint* before = nullptr;
    for (const TelemetryPoint& point : lap) {
        const bool on_lap = point.distance_m >= 0 && point.distance_m <= length_m + length_tolerance_m;
        // One point off the lap, or a time that does not grow, voids the whole lap.
        if (!on_lap || !std::isfinite(point.time_s) || (before && point.time_s <= before->time_s))
            return std::nullopt;
        if (point.distance_m == 0) {
            // A car that stands on the line gives several points at 0; only the first is a
            // crossing.
            if (!before || before->distance_m != 0) cross(point.time_s);
        } else if (before && before->distance_m - point.distance_m > length_m / 2) {
            // A drop of more than half the length means that a new lap began; smaller steps back
            // are no crossing.
            const auto time_s = crossing_time(*before, point, length_m);
            if (!time_s) return std::nullopt;
            cross(*time_s);
        }
        before = &point;
    }
    if (lap.back().distance_m == length_m) cross(lap.back().time_s);
    // With one crossing, or three, it is unclear which stretch is the lap.
    return times.size() == 2 ? std::optional(LineCrossings{times[0], times[1]}) : std::nullopt;
}

// Measures the track where the distance starts anew: from 4990 m to 10 m is a drop of 4980 m, and
// 0.4 s at 50 m/s add the 20 m driven between, which makes 5000 m.
std::optional<double> length_at_wrap(const TelemetryPoint& before, const TelemetryPoint& after) {
    const double step_m = (after.time_s - before.time_s) * mean_speed(before, after);
    const double drop_m = before.distance_m - after.distance_m;
    const bool wraps = drop_m > widest_gap_m && after.distance_m <= widest_gap_m && after.speed_kmh > 0;
    return wraps && step_m > 0 && step_m <= widest_gap_m ? std::optional(drop_m + step_m) : std::nullopt;
}

std::optional<ReferenceTimes> lap_profile(Points lap, const LineCrossings& line, double length_m) {
    ReferenceTimes profile{.points = {{0, 0}}, .lap_length_m = length_m};
    profile.points.reserve(lap.size() + 2);
    for (const TelemetryPoint& point : points_between(lap, line.start_s, line.finish_s)) {
        const double step_m = point.distance_m - profile.points.back().distance_m;
        // Distances in the profile must grow strictly, so points where the car stood or rolled
        // back are left out. Start and finish have their own entries.
        if (point.time_s == line.start_s || point.distance_m >= length_m || step_m <= 0) continue;
        if (step_m > widest_gap_m) return std::nullopt;
        profile.points.push_back({point.distance_m, point.time_s - line.start_s});
    }
    // The last stretch has no point to check it in the loop, so its gap is tested here.
    if (length_m - profile.points.back().distance_m > widest_gap_m) return std::nullopt;
    profile.points.push_back({length_m, line.finish_s - line.start_s});
    return profile;
}

BoundaryTimes segment_boundary_times(const Segment& segment, const ReferenceTimes& profile) {
    // The way out may lie short of the segment's end; the last time is then that of the end.
    return {profile.at(segment.start_m), profile.at(segment.entry_m), profile.at(segment.apex_m),
            profile.at(segment.end_m), profile.at(std::max(segment.end_m, segment.way_out_m))};
}

void complete_edges(std::vector<TelemetryPoint>& lap, double length_m) {
    if (lap.size() < 2) return;
    // The lap before it may have begun on the grid or in the pits, and be as much longer or shorter.
    const bool has_neighbour = lap[0].distance_m - lap[1].distance_m > length_m / 2;
    if (has_neighbour && !crossing_time(lap[0], lap[1], length_m)) lap.erase(lap.begin());
    // A first point at 12 m, driven at 60 m/s, puts the start 0.2 s earlier. One already at 0 gets
    // no second point.
    if (const auto seconds = time_to_cover(lap[0].distance_m, lap[0], lap[1]))
        lap.insert(lap.begin(), moved(lap[0], lap[0].time_s - *seconds, 0));
    complete_end(lap, length_m);
}

}
