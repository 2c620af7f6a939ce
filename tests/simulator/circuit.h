#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// The simulated tracks, each laid out from its corners, which close to a loop.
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

// Of all drives of this process. Spa, which every game has, unless another is chosen before the first of
// them: ACC's stand-in can tell of Imola and the Nordschleife, iRacing's of a short oval.
enum class Track : std::uint8_t { spa, imola, nordschleife, oval };
[[nodiscard]] const Circuit& circuit();
void drive_at(std::string_view track);  // whatever else a game calls its track is Spa
[[nodiscard]] Track driven_track();

// What it is laid out from. Each is tightest in its middle.
struct Bend {
    double middle, turn, length;  // m, degrees (positive to the right), m
};
[[nodiscard]] std::span<const Bend> bends();

}
