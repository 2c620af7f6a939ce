#pragma once
#include <span>
#include <vector>

namespace driving {

// A lap by distance.
struct TimedSample {
    float distance = 0;  // m
    float speed = 0;     // km/h
    double elapsed = 0;  // s
};
using TimedTrace = std::span<const TimedSample>;
// Of the first sample at or behind that distance, else of the last one. The trace must have samples.
[[nodiscard]] float speed_at(TimedTrace trace, float distance);

// Where a lap went faster or slower than another one.
struct LapComparison {
    struct Jump {
        float distance = 0;       // m
        float lost = 0;           // s over the last 50 m; negative: gained
        float speed_deficit = 0;  // km/h
    };
    struct Point {
        float distance, behind, speed_deficit;  // m, s, km/h
    };
    std::vector<Point> points;        // every 50 m
    std::vector<Jump> losses, gains;  // the largest three first
};
[[nodiscard]] LapComparison compare_laps(TimedTrace lap, TimedTrace reference);

}
