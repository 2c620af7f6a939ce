#include "driving/analyses/corners/brake_points.h"

#include "base/texts.h"
#include "driving/driving_snapshot.h"
#include "driving/reference/brake_pedal.h"
#include "driving/reference/references.h"

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using database::BrakePointRow;
using database::BrakeReleaseRow;

namespace {

template <class Point>
const Point* nearest(const std::vector<Point>& points, float distance, float reach) {
    const auto off = [&](const Point& point) { return std::fabs(point.distance - distance); };
    const auto found = std::ranges::min_element(points, {}, off);
    return found != points.end() && off(*found) < reach ? &*found : nullptr;
}

// Both laps were seen only now and then: on average the pedal went down half a frame before the point.
float metres_later(const BrakePointRow& point, const BrakePointRow& best, std::optional<float> best_rate) {
    if (!best_rate) return point.distance - best.distance;
    constexpr float own_rate = 30.303F;
    const auto half_frame = [](float speed, float rate) { return rate > 0 ? speed / 3.6F / (2 * rate) : 0; };
    return (point.distance - half_frame(point.speed, own_rate))
           - (best.distance - half_frame(best.speed, *best_rate));
}

std::string_view how_much(float metres) {
    return metres < 8    ? "qual.brake.tiny"
           : metres < 20 ? "qual.brake.bit"
           : metres < 40 ? "qual.brake.noticeable"
                         : "qual.brake.much";
}

void judge_point(const Tick& tick, const BrakePointRow& point, Lines& lines) {
    const auto& reference = tick.references.brake_points;
    const BrakePointRow* best = point.speed >= 100 ? nearest(reference.points, point.distance, 50) : nullptr;
    if (!best) return;
    const float later = metres_later(point, *best, reference.polling_rate_hz);
    if (std::fabs(later) <= tick.frame.brake_point_tolerance()) return;
    const bool late = later > 0;
    const NamedValue amount{"qual", tick.texts.translate(how_much(std::fabs(later)))};
    lines.add({.key = !late             ? "brake.point_earlier_good"
                      : tick.qualifying ? "brake.earlier_quali"
                      : tick.race       ? "brake.earlier_race"
                                        : "brake.earlier_practice",
               .values = {amount},
               .priority = !late        ? Priority::low
                           : later > 20 ? Priority::high
                                        : Priority::medium,
               .expiry_s = 2,
               .category = "brake_analysis",
               .reason = tick.texts.translate(
                   late ? "reason.brake.arriving_fast" : "reason.brake.earlier_more_time", {amount})});
}

// Where the best lap was slowest in it
std::optional<float> apex_of(const names::CornerDefinition* corner, const coaching::ReferenceTrace* trace) {
    if (!corner || !trace) return std::nullopt;
    const auto slowest = trace->slowest_between(static_cast<float>(corner->distance_entry),
                                                static_cast<float>(corner->distance_exit));
    return slowest ? std::optional(slowest->distance) : std::nullopt;
}

struct Release {
    const BrakeReleaseRow& now;
    const BrakeReleaseRow* best;  // none near
    float tolerance;              // m

    [[nodiscard]] float later() const { return best ? now.distance - best->distance : 0; }
    [[nodiscard]] bool differs() const { return best && std::fabs(later()) >= tolerance; }
};

// Against the apex of its corner; positive before it.
std::string_view verdict_at_corner(const Release& release, float apex) {
    const float to_apex = apex - release.now.distance;
    if (to_apex < -20 || to_apex > 100) return {};
    if (!release.best) {
        if (to_apex < 5) return "brake.release_at_apex_nopb";
        return to_apex > 60 && release.now.peak_pressure > 0.5F ? "brake.release_heavy_coast_nopb" : "";
    }
    if (!release.differs()) return {};
    if (release.later() > 0) return to_apex < 10 ? "brake.release_late_apex" : "brake.release_deeper_good";
    return to_apex > 50 && apex - release.best->distance < 40 ? "brake.release_early_short" : "";
}

// Where nobody knows the corner
std::string_view verdict_on_track(const Release& release) {
    if (!release.differs()) return {};
    if (release.later() > 20) return "brake.release_vs_pb_later";
    return release.later() < -15 ? "brake.release_vs_pb_earlier" : "";
}

}

const names::CornerDefinition* corner_here_or_next(const std::vector<names::CornerDefinition>& corners,
                                                   float distance) {
    const names::CornerDefinition* next = nullptr;
    for (const names::CornerDefinition& corner : corners) {
        const auto entry = static_cast<float>(corner.distance_entry);
        if (entry <= distance && distance <= static_cast<float>(corner.distance_exit)) return &corner;
        if (entry > distance && (!next || corner.distance_entry < next->distance_entry)) next = &corner;
    }
    return next;
}

void BrakePoints::judge(const Tick& tick, Lines& lines) {
    if (tick.wet || tick.frame.lap_number < 2) return;
    if (tick.brake.pressed) judge_point(tick, *tick.brake.pressed, lines);
    if (tick.brake.released && release_line_.is_due(tick.now))
        judge_release(tick, *tick.brake.released, lines);
}

void BrakePoints::judge_release(const Tick& tick, const BrakeReleaseRow& release, Lines& lines) {
    const auto compared = [&](float reach) {
        return Release{release, nearest(tick.references.brake_releases, release.distance, reach),
                       tick.frame.brake_point_tolerance()};
    };
    CoachingMessage line{.priority = Priority::low, .expiry_s = 5, .category = "brake_release"};
    const names::CornerDefinition* corner = corner_here_or_next(tick.corners->corners, release.distance);
    if (const auto apex = apex_of(corner, tick.references.trace.get())) {
        line.key = verdict_at_corner(compared(30), *apex);
        if (*apex - release.distance < 10) line.priority = Priority::medium;
    } else {
        const Release on_track = compared(40);
        line.key = verdict_on_track(on_track);
        line.values = {{"delta", fmt::format("{:.0f}", std::floor(std::fabs(on_track.later())))},
                       {"speed", fmt::format("{:.0f}", release.speed)}};
    }
    if (line.key.empty()) return;
    release_line_.start(tick.now);
    lines.add(std::move(line));
}

void BrakePoints::observe(const Tick& tick) {
    const auto& point = tick.brake.pressed;
    if (!point) return;
    const auto& reference = tick.references.brake_points;
    const BrakePointRow* best = nearest(reference.points, point->distance, 50);
    last_offset_m_ =
        best ? std::optional(metres_later(*point, *best, reference.polling_rate_hz)) : std::nullopt;
}

void BrakePoints::publish(const Tick&, DrivingSnapshot& snapshot) const {
    snapshot.last_brake_offset_m = last_offset_m_;
}

}
