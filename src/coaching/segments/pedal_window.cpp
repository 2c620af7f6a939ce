/*
 * Finds a stretch of a corner where the driver brakes, or touches neither pedal, while the
 * reference keeps some throttle or, against braking, merely lifts. search cuts the lap's pedal
 * samples into unbroken runs, and test_run holds each one against the reference over the same
 * metres. The first run that passes becomes the window, with its numbers as evidence. Gaps or
 * unsound values in the reference mean no window, not a guess.
 */
#include "coaching/segments/causes.h"

#include <algorithm>
#include <cmath>

namespace coaching {
namespace {

using Samples = std::span<const PedalSample>;

constexpr float untouched = 0.02F;
// A hair less than half a second, so that a run of exactly 0.5 s is not lost to rounding.
constexpr double shortest_s = 0.5 - 1e-9;

bool is_valid(const PedalSample& sample) {
    return sample.brake >= 0 && sample.brake <= 1 && sample.throttle >= 0 && sample.throttle <= 1;
}

bool is_broken(const PedalSample& a, const PedalSample& b) {
    const double step_s = b.time_s - a.time_s, step_m = b.distance_m - a.distance_m;
    // Asks for what is sound and negates it, so that a time or place that is no number counts as a
    // break.
    return !(is_valid(a) && is_valid(b) && step_s > 0 && step_s <= 0.2 && step_m >= 0 && step_m <= 20);
}

// The samples that cover the stretch without a break; empty when they do not.
Samples reference_span(Samples samples, double from_m, double to_m) {
    // Takes the last sample at or before the start and the first at or behind the end: for 100 to
    // 110 m with samples at 95, 105 and 115 m, all three.
    const auto before = std::find_if(samples.rbegin(), samples.rend(),
                                     [&](const PedalSample& sample) { return sample.distance_m <= from_m; });
    const auto last =
        std::ranges::find_if(samples, [&](const PedalSample& sample) { return sample.distance_m >= to_m; });
    // base() points one behind the sample found, so this also turns away an end that is not behind
    // the start.
    if (before == samples.rend() || last == samples.end() || last < before.base()) return {};
    const Samples span(std::prev(before.base()), std::next(last));
    return std::ranges::adjacent_find(span, is_broken) == span.end() ? span : Samples();
}

// `span` covers the place.
double interpolate_time_at(Samples span, double distance_m) {
    const auto next = std::ranges::lower_bound(span, distance_m, {}, &PedalSample::distance_m);
    // An exact hit returns here. It may be the first sample, which has none before it; and past
    // this line the two places differ, so the division below is never by zero.
    if (next->distance_m == distance_m) return next->time_s;
    const PedalSample& before = *std::prev(next);
    return std::lerp(before.time_s, next->time_s,
                     (distance_m - before.distance_m) / (next->distance_m - before.distance_m));
}

double least_throttle(Samples samples) {
    // Needs at least one sample, as does most_brake: test_run calls them with a run, which is
    // never empty, or after asking whether the span is.
    return std::ranges::min(samples, {}, &PedalSample::throttle).throttle;
}
double most_brake(Samples samples) { return std::ranges::max(samples, {}, &PedalSample::brake).brake; }

std::optional<PedalWindow> test_run(Samples run, const SegmentResult& pass, bool braking) {
    constexpr double margin_m = 20;
    const double from_m = run.front().distance_m, to_m = run.back().distance_m;
    const double seconds = run.back().time_s - run.front().time_s;
    // Coasting counts from the entry on; braking counts in the whole segment.
    if (seconds < shortest_s || (!braking && from_m < pass.segment.entry_m)) return std::nullopt;
    const Samples best = pass.reference->observation.context;
    // The brake of the reference is checked 20 m further to both sides. For a run from 200 to 230
    // m it must be untouched from 180 to 250 m, else the reference may just have braked a little
    // sooner or later.
    const Samples wide = reference_span(best, from_m - margin_m, to_m + margin_m),
                  exact = reference_span(best, from_m, to_m);
    const auto is_part_throttle = [&](const PedalSample& sample) {
        return sample.throttle <= 0.9F
               && (sample.throttle >= 0.04F || (braking && sample.throttle <= untouched));
    };
    if (wide.empty() || exact.empty() || most_brake(wide) > untouched
        || !std::ranges::all_of(exact, is_part_throttle))
        return std::nullopt;
    // The reference covers the same metres in its own time, and that must be half a second as
    // well.
    const double best_s = interpolate_time_at(exact, to_m) - interpolate_time_at(exact, from_m);
    if (best_s < shortest_s) return std::nullopt;
    return PedalWindow{braking ? LoopAction::lift_not_brake : LoopAction::no_lift_mid_corner,
                       run.front().time_s,
                       {{"pedal_window_start", "m", from_m},
                        {"pedal_window_end", "m", to_m},
                        {"pedal_hold", "s", seconds, best_s},
                        {"matched_min_throttle", "fraction", least_throttle(run), least_throttle(exact)},
                        {"matched_max_brake", "fraction", most_brake(run), most_brake(wide)}}};
}

std::optional<PedalWindow> search(const SegmentResult& pass, bool braking) {
    const auto qualifies = [&](const PedalSample& sample) {
        return is_valid(sample) && pass.segment.contains(sample.distance_m)
               && (braking ? sample.brake > 0.05F
                           : sample.brake <= untouched && sample.throttle <= untouched);
    };
    const Samples samples = pass.lap->observation.context;
    for (auto first = std::ranges::find_if(samples, qualifies); first != samples.end();) {
        // Starts one behind `first`, so that each round moves on even when the run is a single
        // sample.
        auto end = std::next(first);
        while (end != samples.end() && qualifies(*end) && !is_broken(*std::prev(end), *end)) ++end;
        if (auto window = test_run({first, end}, pass, braking)) return window;
        first = std::find_if(end, samples.end(), qualifies);
    }
    return std::nullopt;
}

}

std::optional<PedalWindow> find_pedal_window(const SegmentResult& pass) {
    // For a corner, `lap` and `reference` are read without asking, so both must be set.
    if (!pass.segment.corner_number || pass.lap->observation.wet || pass.has_less_grip) return std::nullopt;
    const SegmentObservation& best = pass.reference->observation;
    // Braking is searched for if the reference has neither an onset nor a peak, and it comes
    // before coasting when the lap has both.
    if (!best.brake_onset && !best.max_brake)
        if (auto window = search(pass, true)) return window;
    return search(pass, false);
}

}
