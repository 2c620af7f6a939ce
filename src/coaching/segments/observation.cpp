/*
 * Turns the samples of one pass through a segment into events: where the driver braked, let go,
 * turned in, went back on the power and changed up. segment_window_build copies the samples around
 * the pass, takes the throttle blips out and sorts the rest into the segment's own samples and
 * those near it. The extremes are found first, because the search for events starts from the
 * brake's peak. What cannot be told for sure, say because a frame came late, stays empty. The two
 * matching functions at the end then pair the events of a lap with those of a reference.
 */
#include "coaching/segments/observation.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

namespace coaching {
namespace {

using Event = SegmentObservation::Event;
using Channel = float TelemetryPoint::*;

// Between 0.05 and 0.1 the brake counts neither as pressed nor as let go, so that a pedal
// trembling around one limit does not make a row of events.
constexpr float braking = 0.1F, released = 0.05F, turning_g = 0.3F;

Event event_at(const TelemetryPoint& point, Channel channel) {
    return {point.distance_m, point.*channel, point.time_s};
}

// It happened somewhere between the two. A stored lap has a third of the samples of the one that is driven:
// by the later ones its events would lie some metres behind those of the same pass.
Event event_between(const TelemetryPoint& before, const TelemetryPoint& point, Channel channel) {
    // Place and time are halved, but the value is that of the later sample: with samples at 100
    // and 106 m the event lies at 103 m and has what was read at 106 m.
    return {std::midpoint(before.distance_m, point.distance_m), point.*channel,
            std::midpoint(before.time_s, point.time_s)};
}

// Equal or falling times fail too, so that a step which passes has a duration above zero.
bool follows_closely(const TelemetryPoint& before, const TelemetryPoint& point) {
    return point.time_s > before.time_s && point.time_s - before.time_s <= 0.25;
}

// Where the channel first rises above the limit, between two places. When a frame came late there, nobody
// knows.
std::optional<Event> first_rise(Points own, Channel channel, float limit, double from_m, double to_m) {
    // The limits of the place hold for the later sample; the one before it may lie outside. The
    // absolute value makes left and right turns count alike. A channel that is already above the
    // limit at the first sample has not risen. The first rise decides: if its frame came late the
    // answer is none, not the next rise.
    for (std::size_t i = 1; i < own.size(); ++i)
        if (own[i].distance_m >= from_m && own[i].distance_m <= to_m
            && std::fabs(own[i - 1].*channel) <= limit && std::fabs(own[i].*channel) > limit)
            return follows_closely(own[i - 1], own[i])
                       ? std::optional(event_between(own[i - 1], own[i], channel))
                       : std::nullopt;
    return std::nullopt;
}

// Many games press the throttle for each gear down, and so do drivers with the heel. Whoever accelerates
// stays on it for longer.
void leave_out_blips(std::span<TelemetryPoint> points) {
    // With the brake pressed throughout, a press may last longer and still be a blip: one of 0.4 s
    // goes while braking, but stays when the brake is off for even one of its samples.
    constexpr double longest_s = 0.25, longest_on_brake_s = 0.6;
    const auto is_on = [](const TelemetryPoint& point) { return point.throttle > accelerating; };
    const auto is_braking = [](const TelemetryPoint& point) { return point.brake > braking; };
    // Starts at the first sample off the throttle. A press that was already under way has no
    // beginning here, and the sample before it, whose value is needed below, would not exist.
    auto off = std::ranges::find_if_not(points, is_on);
    while (off != points.end()) {
        const auto on = std::find_if(off, points.end(), is_on);
        off = std::find_if_not(on, points.end(), is_on);
        // A press that lasts to the last sample stays, since nobody knows how long it went on.
        if (off == points.end()) return;
        const std::span press(on, off);
        // The blip takes the throttle of the sample before it, not zero: a driver who held 0.1
        // before the blip is seen to hold 0.1 through it.
        if (off->time_s - on->time_s
            <= (std::ranges::all_of(press, is_braking) ? longest_on_brake_s : longest_s))
            for (TelemetryPoint& point : press) point.throttle = std::prev(on)->throttle;
    }
}

void find_extremes(Points own, const Segment& segment, SegmentObservation& seen) {
    const auto is_pedal = [](float value) { return value >= 0 && value <= 1; };
    bool pedals_are_sound = true;
    for (const TelemetryPoint& point : own) {
        // Of equal peaks the last one wins, so that a pedal held at its maximum is released after
        // the hold and not within it. Up to the apex the first value must exceed the braking
        // limit; without one there is no peak, and find_events then looks for no release.
        if (point.distance_m <= segment.apex_m && std::isfinite(point.brake)
            && (seen.max_brake ? point.brake >= seen.max_brake->value : point.brake > braking))
            seen.max_brake = event_at(point, &TelemetryPoint::brake);
        // Here the first of equal values stays, so the event is where the lowest speed was
        // reached.
        if (point.distance_m >= segment.entry_m && point.speed_kmh > 0 && std::isfinite(point.speed_kmh)
            && (!seen.min_speed || point.speed_kmh < seen.min_speed->value))
            seen.min_speed = event_at(point, &TelemetryPoint::speed_kmh);
        if (!seen.matched_min_throttle || point.throttle < seen.matched_min_throttle->value)
            seen.matched_min_throttle = event_at(point, &TelemetryPoint::throttle);
        if (!seen.matched_max_brake || point.brake >= seen.matched_max_brake->value)
            seen.matched_max_brake = event_at(point, &TelemetryPoint::brake);
        pedals_are_sound = pedals_are_sound && is_pedal(point.brake) && is_pedal(point.throttle);
        seen.wet = seen.wet || point.wet;
    }
    // One value outside 0 to 1, or one that is no number, drops both: a comparison with NaN is
    // false, and such a sample could hide the true extreme.
    if (!pedals_are_sound) seen.matched_min_throttle = seen.matched_max_brake = std::nullopt;
}

// A dab is let go again, and has less than half of the brake that follows.
std::optional<Event> onset_behind_dab(Points own, const Segment& segment, const SegmentObservation& seen) {
    // With a peak of 0.8 the dab must stay below 0.4. The first sample at or above that ends the
    // search for the throttle, so an onset that goes straight to half the peak is no dab.
    constexpr double at_most = 0.5;
    if (!seen.brake_onset || !seen.max_brake) return std::nullopt;
    std::optional<double> back_on_throttle_m;
    for (const TelemetryPoint& point : own) {
        if (point.distance_m < seen.brake_onset->distance_m) continue;
        if (point.brake >= at_most * seen.max_brake->value) break;
        // The last such place counts, so that after several dabs the search below begins behind
        // the last one.
        if (point.brake < released && point.throttle > accelerating) back_on_throttle_m = point.distance_m;
    }
    if (!back_on_throttle_m) return std::nullopt;
    return first_rise(own, &TelemetryPoint::brake, braking, *back_on_throttle_m, segment.apex_m);
}

// Through the middle of a corner many keep some throttle to balance the car, now more, now less, and nobody
// opens it at once. He is on the power from where full throttle would have given him as much as he took.
std::optional<Event> begin_of_power(Points own, const std::optional<Event>& pickup) {
    // Throttle of 0.3 or less counts as no power, 0.9 as all of it, with a straight line in
    // between: 0.6 is half.
    constexpr float balancing = 0.3F, full = 0.9F;
    const auto power = [](const TelemetryPoint& point) {
        return point.throttle > balancing ? std::min((point.throttle - balancing) / (full - balancing), 1.F)
                                          : 0;
    };
    if (!pickup) return std::nullopt;
    // The pickup lies midway between two samples, so there is one at or before its time to begin
    // from. The search needs the samples in order of time.
    auto point = std::prev(std::ranges::upper_bound(own, pickup->time_s, {}, &TelemetryPoint::time_s));
    double taken_m = 0, taken_s = 0;
    for (auto next = std::next(point); next != own.end() && point->throttle < full; point = next++) {
        const bool brakes_again = point->brake <= braking && next->brake > braking;
        // Braking again ends the sum, and what was taken up to there still counts.
        if (brakes_again) break;
        if (!follows_closely(*point, *next)) return std::nullopt;
        const double taken = std::midpoint(power(*point), power(*next));
        taken_m += taken * (next->distance_m - point->distance_m);
        taken_s += taken * (next->time_s - point->time_s);
    }
    // Goes back from the last point by the metres and seconds that full throttle would have
    // needed. With 0.3, 0.6 and 0.9 at 0, 10 and 20 m, the steps add 2.5 and 7.5 m, and the power
    // begins at 20 - 10 = 10 m.
    return Event{point->distance_m - taken_m, pickup->value, point->time_s - taken_s};
}

void find_events(Points own, const Segment& segment, SegmentObservation& seen) {
    // Throttle and steering are looked for behind the brake's peak. Without a peak the search
    // starts at the place given instead.
    const auto from_peak_or = [&](double otherwise) {
        return seen.max_brake ? seen.max_brake->distance_m : otherwise;
    };
    seen.brake_onset = first_rise(own, &TelemetryPoint::brake, braking, segment.start_m, segment.apex_m);
    // Reads the onset and the peak, so both must be set by now.
    seen.onset_behind_dab = onset_behind_dab(own, segment, seen);
    seen.throttle_pickup = begin_of_power(own, first_rise(own, &TelemetryPoint::throttle, accelerating,
                                                          from_peak_or(segment.entry_m), segment.end_m));
    seen.turn_in =
        first_rise(own, &TelemetryPoint::lateral_g, turning_g, from_peak_or(segment.start_m), segment.apex_m);
    if (!seen.max_brake) return;
    // The test looks at the second sample of a pair alone; the pair is needed because the release
    // is placed between the two.
    const auto before =
        std::ranges::adjacent_find(own, [&](const TelemetryPoint&, const TelemetryPoint& point) {
            return point.distance_m > seen.max_brake->distance_m && point.brake < released;
        });
    if (before != own.end())
        seen.brake_release = event_between(*before, *std::next(before), &TelemetryPoint::brake);
}

// Where two corners follow closely, he may have left the first one before he is on the throttle. None: he was
// on it by the end, or brakes first.
std::optional<Event> late_pickup(Points samples, const Segment& segment, double end_s) {
    const auto is_on = [](const TelemetryPoint& point) { return point.throttle > accelerating; };
    // The first sample from the end of the pass on; the one before it tells whether he was already
    // on the throttle.
    auto point = std::ranges::lower_bound(samples, end_s, {}, &TelemetryPoint::time_s);
    if (point == samples.begin() || is_on(*std::prev(point))) return std::nullopt;
    for (; point != samples.end() && point->distance_m < segment.way_out_m; ++point) {
        const TelemetryPoint& before = *std::prev(point);
        // A distance that falls means a new lap or a jump back, behind which the samples no longer
        // belong to this way out.
        if (point->brake > braking || point->distance_m < before.distance_m
            || !follows_closely(before, *point))
            return std::nullopt;
        if (is_on(*point)) return event_between(before, *point, &TelemetryPoint::throttle);
    }
    return std::nullopt;
}

// The gear that the car was in for most of the time around the apex
std::optional<std::int32_t> apex_gear(Points near, const Segment& segment) {
    // The stretch is up to 30 m long, cut off at the segment's ends. The samples must reach over
    // both of its ends, else a part of the time would be missing from the sum.
    constexpr double reach_m = 15, shortest_s = 0.3, rounding_s = 1e-9;
    const double from_m = std::max(segment.apex_m - reach_m, segment.start_m);
    const double to_m = std::min(segment.apex_m + reach_m, segment.end_m);
    if (from_m >= to_m || near.empty() || near.front().distance_m > from_m || near.back().distance_m < to_m)
        return std::nullopt;
    std::map<std::int32_t, double> seconds_in;
    double total_s = 0;
    for (std::size_t i = 1; i < near.size(); ++i) {
        const TelemetryPoint &a = near[i - 1], &b = near[i];
        // Steps wholly outside are passed over before the check below, so that a late frame there
        // spoils nothing.
        if (std::max(a.distance_m, b.distance_m) < from_m || std::min(a.distance_m, b.distance_m) >= to_m)
            continue;
        if (b.distance_m < a.distance_m || !follows_closely(a, b)) return std::nullopt;
        const double step_m = b.distance_m - a.distance_m;
        const double inside_m = std::min(b.distance_m, to_m) - std::max(a.distance_m, from_m);
        // A step that crosses an end counts by its share: from 60 to 66 m with the stretch
        // beginning at 64 m, a third of its time. A car that stands has a step of 0 m, which
        // counts in full and must not be divided by.
        const double seconds = (b.time_s - a.time_s) * (step_m == 0 ? 1 : inside_m / step_m);
        total_s += seconds;
        // Neutral adds to the total but to no gear, so that a long time in neutral can leave no
        // gear with more than half.
        if (a.gear > 0) seconds_in[a.gear] += seconds;
    }
    // At most one gear can have more than half of the time, so the order of the map does not
    // matter. The rounding lets a sum that should be 0.3 s pass, and keeps two gears with half
    // each from winning by a hair.
    for (const auto& [gear, seconds] : seconds_in)
        if (seconds + rounding_s >= shortest_s && seconds > total_s / 2 + rounding_s) return gear;
    return std::nullopt;
}

std::vector<SegmentObservation::Upshift> upshifts(Points own) {
    constexpr std::size_t most = 16;
    std::vector<SegmentObservation::Upshift> shifts;
    const TelemetryPoint* before = nullptr;
    for (const TelemetryPoint& point : own) {
        if (point.gear <= 0) continue;  // many games show neutral during a shift
        // `before` is the last sample that had a gear. With 3, neutral, 4 the shift from 3 is
        // found, if no more than 0.25 s lie between the two; a jump from 3 to 5 is not counted.
        if (before && follows_closely(*before, point) && point.gear - 1 == before->gear && before->rpm > 0
            && std::isfinite(before->rpm) && shifts.size() < most)
            shifts.push_back({before->distance_m, before->rpm, before->gear});
        before = &point;
    }
    return shifts;
}

std::optional<SegmentObservation::LinePoint> line_point(Points own, double distance_m) {
    constexpr double reach_m = 15;
    const auto off = [&](const TelemetryPoint& point) { return std::fabs(point.distance_m - distance_m); };
    const auto nearest = std::ranges::min_element(own, {}, off);
    // The nearest sample decides: when it has no position the answer is none, even if the next one
    // has.
    if (nearest == own.end() || off(*nearest) > reach_m || !nearest->position) return std::nullopt;
    return SegmentObservation::LinePoint{nearest->distance_m, nearest->time_s, *nearest->position};
}

}

SegmentObservation segment_window_build(Points samples, const Segment& segment, double start_s,
                                        double end_s) {
    constexpr double margin_s = 3, margin_m = 20;
    const Points driven = points_between(samples, start_s - margin_s, end_s + margin_s);
    std::vector<TelemetryPoint> around(driven.begin(), driven.end());
    // Done before the samples are sorted out below, so that a blip across the segment's edge is
    // seen whole. It writes to the copy; the caller's samples stay as they were.
    leave_out_blips(around);
    std::vector<TelemetryPoint> near, own;
    near.reserve(around.size());
    own.reserve(around.size());
    SegmentObservation seen;
    seen.context.reserve(around.size());
    for (const TelemetryPoint& point : around) {
        // Put as a negation so that a distance that is no number is left out as well.
        if (!(point.distance_m >= segment.start_m - margin_m && point.distance_m <= segment.end_m + margin_m))
            continue;
        const bool inside = segment.contains(point.distance_m);
        if (inside && (point.time_s < start_s || point.time_s > end_s)) continue;  // a car that has spun
        // `near` also keeps the margins of 20 m, more than the 15 m that apex_gear looks to either
        // side, so that it can find samples beyond the ends of its stretch.
        near.push_back(point);
        if (inside) own.push_back(point);
        seen.context.push_back(
            {point.time_s, point.distance_m, point.brake, point.throttle, point.speed_kmh});
    }
    // Must come before find_events, which starts from the peak of the brake found here.
    find_extremes(own, segment, seen);
    find_events(own, segment, seen);
    // Looks in the samples as they came, because the way out may reach further than the window.
    if (!seen.throttle_pickup) seen.throttle_pickup = late_pickup(samples, segment, end_s);
    seen.apex_gear = apex_gear(near, segment);
    seen.upshifts = upshifts(own);
    seen.line_points = {line_point(own, segment.entry_m), line_point(own, segment.apex_m),
                        line_point(own, segment.end_m)};
    return seen;
}

std::optional<BrakeOnsets> matched_brake_onsets(const SegmentObservation& lap,
                                                const SegmentObservation& reference) {
    if (!lap.brake_onset || !reference.brake_onset) return std::nullopt;
    // With a dab on both laps, both second onsets are compared, without asking which lie nearer.
    if (lap.onset_behind_dab && reference.onset_behind_dab)
        return BrakeOnsets{*lap.onset_behind_dab, *reference.onset_behind_dab};
    // The same touch may be a dab on one lap and a little too much for that on the next.
    const auto nearest_to = [](const Event& other, const SegmentObservation& pass) {
        const auto off_m = [&](const Event& onset) { return std::fabs(onset.distance_m - other.distance_m); };
        const Event second = pass.onset_behind_dab.value_or(*pass.brake_onset);
        return off_m(second) < off_m(*pass.brake_onset) ? second : *pass.brake_onset;
    };
    // Each lap gives the onset that is nearer to the other's first one. With a dab at 100 m,
    // braking at 150 m and a reference that brakes at 148 m, the pair is 150 and 148. At equal
    // distance the first onset stays.
    return BrakeOnsets{nearest_to(*reference.brake_onset, lap), nearest_to(*lap.brake_onset, reference)};
}

std::vector<UpshiftPair> matched_upshifts(const SegmentObservation& lap,
                                          const SegmentObservation& reference) {
    std::vector<UpshiftPair> pairs;
    for (const SegmentObservation::Upshift& shift : lap.upshifts) {
        const SegmentObservation::Upshift* nearest = nullptr;
        const auto off = [&](const auto& other) { return std::fabs(other.distance_m - shift.distance_m); };
        for (const SegmentObservation::Upshift& other : reference.upshifts)
            if (other.from_gear == shift.from_gear && (!nearest || off(other) < off(*nearest)))
                nearest = &other;
        // A shift without a partner from the same gear is left out. Two shifts of the lap may get
        // the same one of the reference.
        if (nearest) pairs.push_back({shift, *nearest});
    }
    return pairs;
}

}
