/*
 * Lays a lap onto stations 5 m apart, and answers from them how fast the car was at a distance,
 * how much its way bends there and how far a position lies beside it. build takes the samples from
 * telemetry frames, lets of_samples fill the stations, and then times the lap a second time by the
 * frames' clock. Within of_samples the speeds come first, since the times are added up from them.
 * A station without a sample near it holds NaN, which the queries turn into none.
 */
#include "coaching/segments/reference_trace.h"

#include "telemetry/reader/possible.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace coaching {

using telemetry::TelemetryData;
using telemetry::Vec3;

namespace {

constexpr float spacing = 5;  // m between two stations
constexpr float reach = 25;   // how far a sample speaks for the road beside it
constexpr std::size_t fewest_points = 10;
constexpr float nothing = std::numeric_limits<float>::quiet_NaN();
constexpr Vec3 nowhere{nothing, nothing, nothing};

struct Point {
    float distance, speed;
    Vec3 position;
};

bool is_finite(const Vec3& v) {
    return std::ranges::all_of(v, [](float x) { return std::isfinite(x); });
}
// Nine in ten, in whole numbers: 18 of 20 is enough, 17 is not.
bool is_most(std::size_t part, std::size_t all) { return part * 10 >= all * 9; }

// Returns points whose distances strictly rise from 0 or more up to `length`, as the searches and
// gaps below need. A sample without a sound position stays, for its speed.
std::vector<Point> points_of(std::span<const ReferenceTrace::Sample> lap, float length) {
    std::vector<Point> points;
    points.reserve(lap.size());
    for (const ReferenceTrace::Sample& frame : lap) {
        if (!std::isfinite(frame.distance) || frame.distance < 0 || !std::isfinite(frame.speed)) continue;
        const Vec3 position = frame.position.value_or(nowhere);
        points.push_back(
            {std::min(frame.distance, length), frame.speed, is_finite(position) ? position : nowhere});
    }
    if (!std::ranges::is_sorted(points, {}, &Point::distance))
        std::ranges::stable_sort(points, {}, &Point::distance);
    const auto same = [](const Point& a, const Point& b) { return a.distance == b.distance; };
    points.erase(std::unique(points.begin(), points.end(), same), points.end());
    return points;
}

float largest_gap_of(const std::vector<Point>& points) {
    float gap = 0;
    for (std::size_t i = 1; i < points.size(); ++i)
        gap = std::max(gap, points[i].distance - points[i - 1].distance);
    return gap;
}

float between(float a, float b, float share) { return a + (b - a) * share; }

// What the lap was like there; nothing where no sample is near.
Point interpolate(const std::vector<Point>& points, float distance) {
    const Point none{distance, nothing, nowhere};
    const auto next = std::ranges::lower_bound(points, distance, {}, &Point::distance);
    // Before the first and behind the last point, a sample is taken as it is for up to 25 m.
    if (next == points.begin()) return next->distance - distance <= reach ? *next : none;
    const Point& before = *std::prev(next);
    if (next == points.end()) return distance - before.distance <= reach ? before : none;
    const float gap = next->distance - before.distance;
    // Comes before the question of the gap: a station right on a sample is known, however far away
    // the one before it is.
    if (next->distance - distance <= 0.001F) return *next;
    // A gap of up to 50 m is bridged, since each of its places is within 25 m of a sample.
    if (gap > 2 * reach) return none;

    const float share = gap > 1e-6F ? (distance - before.distance) / gap : 0;
    Point point{distance, between(before.speed, next->speed, share), before.position};
    // With one position missing, the other one stands for the place unchanged.
    if (!is_finite(before.position)) point.position = next->position;
    if (is_finite(before.position) && is_finite(next->position))
        for (std::size_t axis = 0; axis < 3; ++axis)
            point.position[axis] = between(before.position[axis], next->position[axis], share);
    return point;
}

using Plane = std::array<float, 2>;
Plane operator-(const Plane& a, const Plane& b) { return {a[0] - b[0], a[1] - b[1]}; }
float length_of(const Plane& v) { return std::hypot(v[0], v[1]); }
float cross(const Plane& a, const Plane& b) { return a[0] * b[1] - a[1] * b[0]; }
float dot(const Plane& a, const Plane& b) { return a[0] * b[0] + a[1] * b[1]; }

// By how much the way turns at its middle point, for each metre.
std::optional<float> bend(const Plane& from, const Plane& at, const Plane& to) {
    const Plane in = at - from, out = to - at;
    if (length_of(in) < 0.001F || length_of(out) < 0.001F) return std::nullopt;
    // The angle between the two legs, with its sign, over their mean length. Two legs of 5 m at a
    // right angle give 1.571 / 5 = 0.314 for each metre. Legs under a millimetre have no direction
    // worth using and were turned away above.
    return std::atan2(cross(in, out), dot(in, out)) / ((length_of(in) + length_of(out)) / 2);
}

// By the clock of the game. The car's way is not as long as the lap's metres say, so that its speeds alone
// add up to another time: on real laps by 0.4 to 4 %. None: the frames have no such clock.
std::optional<ReferenceTimes> clocked(std::span<const TelemetryData> lap, const ReferenceTimes& by_speed) {
    const double length = by_speed.lap_length_m;
    ReferenceTimes times{.points = {}, .lap_length_m = length};
    double start = 0;
    for (const TelemetryData& frame : lap) {
        const double distance = frame.distance;
        if (!(distance >= 0 && distance <= length)) continue;
        if (times.points.empty()) {
            if (distance > length / 2) continue;  // still on the lap before
            // Sets the clock so that the first frame gets its time by speed. If it is at 10 m,
            // which take 0.2 s, and its timestamp is 50, the lap began at 49.8.
            start = frame.timestamp - by_speed.at(distance);
            times.points.push_back({0, 0});
        }
        const ReferenceTimes::Point next{distance, frame.timestamp - start};
        // Points at or after the new time belong to a way that was taken back. The first one, at
        // the line, always stays.
        while (times.points.size() > 1 && times.points.back().time_s >= next.time_s)
            times.points.pop_back();  // a flashback
        const ReferenceTimes::Point last = times.points.back();
        // Both must rise. A standing car adds no points, and its wait shows in the time of the
        // next one.
        if (next.distance_m > last.distance_m && next.time_s > last.time_s) times.points.push_back(next);
    }
    // What is missing at the end is filled in by speed below, so it must be no more than a tenth
    // of the lap.
    if (times.points.empty() || times.points.back().distance_m < 0.9 * length) return std::nullopt;
    if (const ReferenceTimes::Point last = times.points.back(); last.distance_m < length)
        times.points.push_back({length, last.time_s + by_speed.between(last.distance_m, length)});
    const double lap_s = by_speed.points.back().time_s;
    // If the result is a tenth or more off the time by speed, the timestamps are not taken for a
    // clock of this lap: at 90 s the two must differ by less than 9 s.
    const bool is_clock = std::fabs(times.points.back().time_s - lap_s) < 0.1 * lap_s;
    return is_clock ? std::optional(std::move(times)) : std::nullopt;
}

}

std::optional<ReferenceTrace> ReferenceTrace::build(std::span<const TelemetryData> lap, float length,
                                                    std::int64_t lap_id) {
    std::vector<Sample> samples;
    for (const TelemetryData& frame : lap)
        samples.push_back({frame.distance, frame.speed, frame.player_world_position});
    auto trace = of_samples(samples, length, lap_id);
    // The times by speed must exist first: the clock takes its start and its missing end from
    // them.
    if (trace && trace->times_) trace->times_by_clock_ = clocked(lap, *trace->times_);
    return trace;
}

std::optional<ReferenceTrace> ReferenceTrace::of_samples(std::span<const Sample> lap, float length,
                                                         std::int64_t lap_id) {
    // Also turns away a length that is no number, before the stations are counted from it.
    if (!(length > 0 && length <= telemetry::longest_lap_m)) return std::nullopt;
    const std::vector<Point> points = points_of(lap, length);
    if (points.size() < fewest_points) return std::nullopt;

    ReferenceTrace trace;
    trace.lap_id_ = lap_id;
    trace.length_ = length;
    trace.largest_gap_ = largest_gap_of(points);
    std::vector<Vec3> positions;
    // One more than the steps, so that the last station is the lap's end: 5003 m give 1002
    // stations, the last of them moved from 5005 to 5003 m.
    const auto stations = static_cast<std::size_t>(std::ceil(length / spacing)) + 1;
    for (std::size_t i = 0; i < stations; ++i) {
        const Point point = interpolate(points, std::min(static_cast<float>(i) * spacing, length));
        trace.speeds_.push_back(point.speed);
        positions.push_back(point.position);
    }
    const auto placed = std::ranges::count_if(points, is_finite, &Point::position);
    // With fewer positions the trace still has speeds and times, but answers none for bends and
    // offsets.
    if (is_most(static_cast<std::size_t>(placed), points.size())) trace.set_positions(std::move(positions));
    // Reads speeds_ and length_, so it must stay behind the loop.
    trace.times_ = trace.find_times();
    return trace;
}

void ReferenceTrace::set_positions(std::vector<Vec3> positions) {
    positions_ = std::move(positions);
    Vec3 least, most;
    least.fill(std::numeric_limits<float>::infinity());
    most.fill(-std::numeric_limits<float>::infinity());
    for (const Vec3& position : positions_)
        for (std::size_t axis = 0; axis < 3; ++axis) {
            // fmin and fmax pass over NaN, so stations without a position do not spoil the extent.
            least[axis] = std::fmin(least[axis], position[axis]);
            most[axis] = std::fmax(most[axis], position[axis]);
        }
    std::array<std::size_t, 3> order{0, 1, 2};
    std::ranges::stable_sort(order, std::greater(),
                             [&](std::size_t axis) { return most[axis] - least[axis]; });
    // The two axes along which the lap is widest are taken for the ground, whichever one a game
    // uses for height. With extents of 900, 30 and 1200 they are 0 and 2, in rising order although
    // the last is the widest.
    axes_ = {std::min(order[0], order[1]), std::max(order[0], order[1])};
}

float ReferenceTrace::uncovered() const {
    const auto missing = std::ranges::count_if(speeds_, [](float speed) { return std::isnan(speed); });
    return static_cast<float>(missing) * spacing;
}

bool ReferenceTrace::is_on_lap(float distance) const {
    return distance >= -reach && distance <= length_ + reach;
}

// The nearest station: 12 m gives 2, 13 m gives 3. NaN must not get here; the callers ask
// is_on_lap first, which is false for it.
std::size_t ReferenceTrace::station(float distance) const {
    const auto nearest = std::round(std::clamp(distance, 0.0F, length_) / spacing);
    return std::min(static_cast<std::size_t>(nearest), speeds_.size() - 1);
}

std::optional<ReferenceTrace::Plane> ReferenceTrace::place(std::size_t station) const {
    // A station behind the last one gives none, so callers may ask for i + 1 unchecked. They must
    // not ask for i - 1 at 0, where the unsigned number would wrap round.
    if (station >= positions_.size() || !is_finite(positions_[station])) return std::nullopt;
    return on_ground(positions_[station]);
}

std::optional<float> ReferenceTrace::speed_at(float distance) const {
    if (!is_on_lap(distance)) return std::nullopt;
    const float speed = speeds_[station(distance)];
    return std::isfinite(speed) ? std::optional(speed) : std::nullopt;
}

std::optional<float> ReferenceTrace::curvature_at(float distance) const {
    const auto curvature = signed_curvature_at(distance);
    return curvature ? std::optional(std::fabs(*curvature)) : std::nullopt;
}

std::optional<float> ReferenceTrace::signed_curvature_at(float distance) const {
    if (!is_on_lap(distance)) return std::nullopt;
    const std::size_t i = station(distance);
    if (i == 0) return std::nullopt;
    const auto from = place(i - 1), at = place(i), to = place(i + 1);
    // The first and the last station have a neighbour on one side only, and so no curvature.
    return from && at && to ? bend(*from, *at, *to) : std::nullopt;
}

std::optional<float> ReferenceTrace::sharpest_ahead(float distance, float span) const {
    if (!std::isfinite(distance) || !std::isfinite(span) || span <= 0) return std::nullopt;
    std::optional<float> sharpest;
    // Goes one step further than the span, so that its end is covered: 12 m look at 0, 5, 10 and
    // 15 m ahead. Behind the line the distance goes on from 0.
    for (float ahead = 0; ahead < span + spacing; ahead += spacing) {
        const auto curvature = curvature_at(std::fmod(distance + ahead, length_));
        // An empty optional is less than any value, so the first curvature found is taken.
        if (curvature && curvature > sharpest) sharpest = curvature;
    }
    return sharpest;
}

std::optional<float> ReferenceTrace::lateral_offset(const Vec3& position, float distance) const {
    if (!is_on_lap(distance) || positions_.size() < 2 || !is_finite(position)) return std::nullopt;
    const std::size_t i = station(distance);
    // At the ends of the lap the station itself stands in for the neighbour that it lacks.
    const auto before = place(i == 0 ? 0 : i - 1), at = place(i),
               behind = place(std::min(i + 1, positions_.size() - 1));
    if (!before || !at || !behind) return std::nullopt;
    const Plane along = *behind - *before;
    if (length_of(along) < 1e-4F) return std::nullopt;
    // The distance at a right angle from the line through the station, along the way from its
    // neighbour before to the one behind. The sign tells the side.
    return cross(along, on_ground(position) - *at) / length_of(along);
}

bool ReferenceTrace::is_curved_at(const Vec3& position, float distance) const {
    // The position itself does not change the answer, except that there is none without an offset.
    if (!lateral_offset(position, distance)) return false;
    const std::size_t i = station(distance);
    if (i < 2) return false;
    const auto from = place(i - 2), at = place(i), to = place(i + 2);
    // Two stations to each side smooth out small jumps in the positions. 0.002 for each metre is a
    // radius of 500 m.
    return from && at && to && std::fabs(bend(*from, *at, *to).value_or(0)) >= 0.002F;
}

std::optional<ReferenceTimes> ReferenceTrace::find_times() const {
    ReferenceTimes times{.points = {{0, 0}}, .lap_length_m = length_};
    double elapsed = 0;
    for (float from = 0; from < length_;) {
        // Goes to the next multiple of 5 m, and at last to the lap's end, so that the last step
        // may be shorter.
        const float to = std::min((std::floor(from / spacing) + 1) * spacing, length_);
        const auto speed = speed_at((from + to) / 2);
        // One unknown speed leaves the whole lap without times, since each later one builds on the
        // sum.
        if (!speed) return std::nullopt;
        // From km/h to m/s, and at least 1 m/s, so that a standing car does not divide by zero: 5
        // m take 0.1 s at 180 km/h and 5 s at 0.
        elapsed += (to - from) / std::max(*speed / 3.6F, 1.0F);
        times.points.push_back({to, elapsed});
        from = to;
    }
    return times;
}

}
