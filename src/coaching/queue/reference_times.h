#pragma once
#include <algorithm>
#include <compare>
#include <cstdint>
#include <memory>
#include <vector>

namespace coaching {

// Laps are those that the segment loop counts.
struct LapPlace {
    std::uint64_t lap_epoch = 0;
    double distance_m = 0;

    auto operator<=>(const LapPlace&) const = default;  // NOLINT(modernize-use-nullptr): there is none
};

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
    [[nodiscard]] double between(const LapPlace& from, const LapPlace& to) const;
    [[nodiscard]] LapPlace before(const LapPlace& place, double seconds) const;  // so much earlier
};

// Where a line for a corner has to be said.
struct ApproachTarget {
    std::shared_ptr<const ReferenceTimes> times;
    std::uint64_t lap_epoch = 0;  // on which the corner is driven
    std::int16_t segment = 0;
    LapPlace start, end;

    [[nodiscard]] bool contains(const LapPlace& car) const { return start < car && car < end; }
    // Until it must have been said.
    [[nodiscard]] double seconds_left(const LapPlace& car) const {
        return times->between(std::clamp(car, start, end), end);
    }
    // By so much it is better said earlier: at the line the driver wants to hear of his lap.
    [[nodiscard]] double behind_line_s() const {
        constexpr double fresh_s = 4;  // he has forgotten it by then
        return start.lap_epoch < end.lap_epoch ? std::min(times->between(0, end.distance_m), fresh_s) : 0;
    }
    [[nodiscard]] bool is_same(const ApproachTarget& other) const {
        return segment == other.segment && lap_epoch == other.lap_epoch;
    }
};

}
