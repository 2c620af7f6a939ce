#include "coaching/segments/arrival.h"

#include <algorithm>

namespace coaching {
namespace {

using Seen = SegmentObservation;

constexpr double as_fast_kmh = 2;

// The last one before this place; a stored lap has one every few metres.
auto sample_before(const Seen& pass, double distance_m) {
    const auto behind = std::ranges::lower_bound(pass.context, distance_m, {}, &PedalSample::distance_m);
    return behind == pass.context.begin() ? behind : std::prev(behind);
}

// How far he was on the brake before he had slowed down to this speed; 0 where he came no faster
double way_to_slow_down_m(const Seen& pass, double to_kmh) {
    const auto onset = sample_before(pass, pass.brake_onset->distance_m);
    const auto slowed = std::find_if(onset, pass.context.end(), [&](const PedalSample& sample) {
        return sample.speed_kmh <= to_kmh + as_fast_kmh;
    });
    return slowed == pass.context.end() ? 0 : slowed->distance_m - onset->distance_m;
}

// How far the best one was on the brake before he came as fast as it. By then he had to brake, too, however
// much speed he still gained up to his own brake point.
double way_to_meet_m(const Seen& pass, const Seen& best) {
    const auto onset = sample_before(best, best.brake_onset->distance_m),
               own_onset = sample_before(best, pass.brake_onset->distance_m);
    if (own_onset <= onset) return 0;
    const auto met = std::find_if(onset, own_onset, [&](const PedalSample& sample) {
        return sample.speed_kmh <= sample_before(pass, sample.distance_m)->speed_kmh + as_fast_kmh;
    });
    return (met == own_onset ? pass.brake_onset->distance_m : met->distance_m) - onset->distance_m;
}

void allow_for_braking(const Seen& lap, Seen& best) {
    if (!lap.brake_onset || !best.brake_onset) return;
    double& onset_m = best.brake_onset->distance_m;
    const double best_kmh = sample_before(best, onset_m)->speed_kmh;
    onset_m = std::clamp(lap.brake_onset->distance_m, onset_m - way_to_slow_down_m(lap, best_kmh),
                         onset_m + way_to_meet_m(lap, best));
}

void allow_for_lowest_speed(const Seen& lap, const Segment& segment, Seen& best) {
    constexpr double lost_by_a_lift_kmh = 5;
    if (!lap.min_speed || !best.min_speed) return;
    const auto from = sample_before(lap, segment.start_m), to = sample_before(lap, lap.min_speed->distance_m);
    if (from >= to) return;
    const double within_reach_kmh =
        std::ranges::max_element(from, to, {}, &PedalSample::speed_kmh)->speed_kmh - lost_by_a_lift_kmh;
    if (within_reach_kmh >= best.min_speed->value) return;
    best.min_speed->value = std::clamp(lap.min_speed->value, within_reach_kmh, best.min_speed->value);
    if (lap.apex_gear && best.apex_gear) best.apex_gear = std::min(*best.apex_gear, *lap.apex_gear);
}

}

SegmentResult with_arrival(SegmentResult pass) {
    auto reference = std::make_shared<DrivenSegment>(*pass.reference);
    allow_for_braking(pass.lap->observation, reference->observation);
    allow_for_lowest_speed(pass.lap->observation, pass.segment, reference->observation);
    pass.reference = std::move(reference);
    return pass;
}

}
