#pragma once
#include <span>
#include <vector>

// The simulated track: Spa, as 17 corners that close to a loop.
namespace simulator {

// One lap cut into metres. The axes are x, y (up) and z; a right turn leads from z towards x.
struct Circuit {
    struct Point {
        double x, y, z;
        double direction;  // rad from the z axis towards the x axis
        double curvature;  // 1/m, positive to the right
    };
    std::vector<Point> points;  // at every metre, and the first once more at the end

    [[nodiscard]] double length() const { return static_cast<double>(points.size() - 1); }
    [[nodiscard]] Point at(double metres) const;  // 0 to the length
};

[[nodiscard]] const Circuit& spa();

// What it is laid out from. Each is tightest in its middle.
struct Bend {
    double middle, turn, length;  // m, degrees (positive to the right), m
};
[[nodiscard]] std::span<const Bend> spa_bends();

}
