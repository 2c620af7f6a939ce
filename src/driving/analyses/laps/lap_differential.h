#pragma once
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

#include <cstdint>
#include <vector>

namespace coaching {
class ReferenceTrace;
}

namespace driving {

// Where a lap went faster or slower than another one.
struct LapComparison {
    enum class Place : std::uint8_t { unknown, straight, corner, braking };
    struct Jump {
        float distance = 0;       // m
        float lost = 0;           // s over the last 50 m; negative: gained
        float speed_deficit = 0;  // km/h
        Place place = Place::unknown;
    };
    struct Point {
        float distance, behind;  // m, s
    };
    std::vector<Point> points;        // every 50 m
    std::vector<Jump> losses, gains;  // the largest three first
};
[[nodiscard]] LapComparison compare_laps(const coaching::ReferenceTrace& lap,
                                         const coaching::ReferenceTrace& reference);

// After a lap, how far it was off the best one, and where most of that was lost.
struct LapDifferential {
    void judge(const Tick& tick, Lines& lines);

private:
    Cooldown rest_{300};
};

}
