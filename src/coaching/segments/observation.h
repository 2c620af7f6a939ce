#pragma once
#include "coaching/segments/segment.h"

namespace coaching {

inline constexpr float accelerating = 0.2F;  // throttle

struct PedalSample {
    double time_s = 0, distance_m = 0;
    float brake = 0, throttle = 0, speed_kmh = 0;
};

// How one segment of one lap was driven.
struct SegmentObservation {
    struct Event {
        double distance_m = 0, value = 0, time_s = 0;
    };
    struct Upshift {
        double distance_m = 0, rpm = 0;  // of the last sample in the lower gear
        std::int32_t from_gear = 0;
    };
    struct LinePoint {
        double distance_m = 0, time_s = 0;
        std::array<float, 3> position{};
    };

    std::optional<Event> brake_onset, max_brake, brake_release;  // with the pedal
    // Where he braked for the corner, when the onset was only a dab before it, for a kink say: he let it go
    // again, and was back on the throttle
    std::optional<Event> onset_behind_dab;
    std::optional<Event> min_speed;  // km/h
    std::optional<Event> throttle_pickup;
    std::optional<Event> turn_in;                                  // g
    std::optional<Event> matched_min_throttle, matched_max_brake;  // of the whole segment
    std::array<std::optional<LinePoint>, 3> line_points;           // entry, apex, exit
    std::vector<Upshift> upshifts;
    std::vector<PedalSample> context;  // from a little before the segment to a little behind it
    std::optional<std::int32_t> apex_gear;
    bool wet = false;

    [[nodiscard]] bool is_flat_out() const {
        return matched_min_throttle && matched_min_throttle->value > 0.9;
    }
};

// Of the pass between these two moments; `samples` may hold whole laps around it.
[[nodiscard]] SegmentObservation segment_window_build(Points samples, const Segment& segment, double start_s,
                                                      double end_s);

struct BrakeOnsets {
    SegmentObservation::Event lap, reference;
};
// Where both braked for the corner: one's dab before it says nothing of how late the other one brakes.
[[nodiscard]] std::optional<BrakeOnsets> matched_brake_onsets(const SegmentObservation& lap,
                                                              const SegmentObservation& reference);

struct UpshiftPair {
    SegmentObservation::Upshift lap, reference;
};
// Each upshift of the lap with the nearest one of the reference from the same gear
[[nodiscard]] std::vector<UpshiftPair> matched_upshifts(const SegmentObservation& lap,
                                                        const SegmentObservation& reference);

}
