#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace coaching {

// When the reference lap was where: it turns metres ahead into seconds ahead.
struct ReferenceTimes {
    struct Point {
        double distance_m = 0, time_s = 0;
    };
    std::vector<Point> points;  // the distance grows
    double lap_length_m = 0;

    [[nodiscard]] double at(double distance_m) const;
    // Forward, over the line when the second place lies behind the first.
    [[nodiscard]] double between(double from_m, double to_m) const;
};

// Where on the lap a line for a corner has to be said. Laps are those that the segment loop counts.
struct ApproachTarget {
    std::shared_ptr<const ReferenceTimes> times;
    std::uint64_t lap_epoch = 0;
    std::int16_t segment = 0;
    double start_m = 0, end_m = 0;
    bool wraps = false;  // may begin on the lap before

    [[nodiscard]] bool contains(std::uint64_t epoch, double distance_m) const;
    // Until it must have been said.
    [[nodiscard]] double seconds_left(std::uint64_t epoch, double distance_m) const;
    [[nodiscard]] bool is_same(const ApproachTarget& other) const {
        return segment == other.segment && lap_epoch == other.lap_epoch;
    }
};

}
