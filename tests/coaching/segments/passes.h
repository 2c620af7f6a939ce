#pragma once
#include "coaching/segments/causes.h"

#include <algorithm>
#include <cmath>

// Passes through one right-hand corner, written as what the driver does.
namespace coaching {

inline const Segment hairpin{"Hairpin", 0, 200, 300, 400, 1, true, 430};

struct Way {
    double brake_m = 150, release_m = 280, throttle_m = 320;
    float pedal = 0.8F, lowest_kmh = 80, between_pedals = 0.1F;
    std::int32_t gear = 2;
    float upshift_rpm = 8000;
    double turn_m = 0;
    double right_m = 0;  // off the line, all the way
    double seconds = 10;
    float slower_kmh = 0;   // than he usually comes, at the usual brake point
    float gains_kmh = 0;    // from there on with each metre, up to his own
    bool mirrored = false;  // a game with the other handedness
    double dab_m = 1000;    // where he touches the brake for a moment
    float dab = 0.3F;
};

// He comes with 230 km/h and loses 1 with each metre behind the usual brake point.
inline float speed_kmh(const Way& way, double metres) {
    constexpr float usual_kmh = 80, near_m = 40, usual_brake_m = 150;
    const float came_kmh =
        230 - way.slower_kmh
        + way.gains_kmh * (static_cast<float>(std::min(metres, way.brake_m)) - usual_brake_m);
    const auto off_m = static_cast<float>(std::fabs(metres - 300));
    const float steeper = std::max(usual_kmh - way.lowest_kmh, 0.0F) / near_m;
    const float there_kmh = std::min(usual_kmh + off_m, way.lowest_kmh + off_m * (1 + steeper));
    return metres < way.brake_m ? came_kmh : std::min(there_kmh, came_kmh);
}

inline std::vector<TelemetryPoint> points_of(const Way& way) {
    constexpr double radius_m = 200;
    std::vector<TelemetryPoint> points;
    for (double metres = 0; metres <= 440; ++metres) {
        const bool brakes = metres >= way.brake_m && metres < way.release_m;
        const bool dabs = metres >= way.dab_m && metres < way.dab_m + 10;
        const bool is_open = metres < way.brake_m || metres >= way.throttle_m;
        const double angle = metres / radius_m, from_centre = radius_m - way.right_m;
        const double x = radius_m - from_centre * std::cos(angle);
        points.push_back({.time_s = metres / 400 * way.seconds,
                          .distance_m = metres,
                          .speed_kmh = speed_kmh(way, metres),
                          .brake = brakes ? way.pedal
                                   : dabs ? way.dab
                                          : 0,
                          .throttle = is_open  ? 1
                                      : brakes ? 0
                                               : way.between_pedals,
                          .rpm = way.upshift_rpm,
                          .lateral_g = metres < way.turn_m ? 0.0F : 1.0F,
                          .gear = way.gear + (metres >= 360),
                          .position = std::array{static_cast<float>(way.mirrored ? -x : x), 0.0F,
                                                 static_cast<float>(from_centre * std::sin(angle))}});
    }
    return points;
}

inline std::shared_ptr<const DrivenSegment> driven(const Way& way) {
    const std::vector segments{hairpin, Segment{"To line", 400, 400, 440, 440}};
    return measure_lap(points_of(way), {0, 1.1 * way.seconds}, segments, 1.1 * way.seconds)
        .value()
        .segments[0];
}

inline SegmentResult compared(const Way& way, const Way& best = {}) {
    SegmentResult result{.segment = hairpin, .lap = driven(way), .reference = driven(best), .reliable = true};
    segment_line_offsets(result);
    match_brake_onsets(result);
    return result;
}

}
