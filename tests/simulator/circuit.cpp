#include "circuit.h"

#include <array>
#include <cmath>
#include <numbers>

namespace simulator {
namespace {

using std::numbers::pi;

constexpr int lap_length = 7004;
constexpr std::array<Bend, 17> corners{{{360, 156.48, 120},
                                        {1060, -33.22, 70},
                                        {1153, 41.48, 110},
                                        {1240, -28.32, 70},
                                        {2412, 80.73, 72},
                                        {2482, -68.46, 72},
                                        {2618, 72.34, 120},
                                        {3028, 167.29, 200},
                                        {3240, -49.83, 110},
                                        {3822, -142.33, 400},
                                        {4505, 80.94, 122},
                                        {4630, -62.85, 122},
                                        {4929, 100.89, 200},
                                        {5120, 57.00, 150},
                                        {6195, -47.98, 460},
                                        {6735, 100.62, 56},
                                        {6786, -64.78, 56}}};

double curvature_at(double metres) {
    double curvature = 0;
    for (const Bend& corner : corners) {
        const double from_middle = metres - corner.middle;
        if (std::fabs(from_middle) <= corner.length / 2)
            curvature +=
                corner.turn * pi / 180 / corner.length * (1 + std::cos(2 * pi * from_middle / corner.length));
    }
    return curvature;
}

double height_at(double metres) { return 50 + 45 * std::sin(2 * pi * metres / lap_length); }

Circuit lay_out() {
    constexpr int steps = 10;  // within a metre
    constexpr double step = 1.0 / steps;
    Circuit circuit;
    Circuit::Point at{.x = -420, .y = height_at(0), .z = 310, .direction = 0, .curvature = curvature_at(0)};
    for (int metre = 0; metre < lap_length; ++metre) {
        circuit.points.push_back(at);
        for (int i = 0; i < steps; ++i) {
            const double half_turn = curvature_at(metre + (i + 0.5) * step) * step / 2;
            at.direction += half_turn;
            at.x += std::sin(at.direction) * step;
            at.z += std::cos(at.direction) * step;
            at.direction += half_turn;
        }
        at.y = height_at(metre + 1);
        at.curvature = curvature_at(metre + 1);
    }
    circuit.points.push_back(at);
    return circuit;
}

}

Circuit::Point Circuit::at(double metres) const {
    const auto metre = std::min(static_cast<std::size_t>(metres), points.size() - 2);
    const Point &a = points[metre], &b = points[metre + 1];
    const auto between = [part = metres - static_cast<double>(metre)](double from, double to) {
        return from + (to - from) * part;
    };
    return {between(a.x, b.x), between(a.y, b.y), between(a.z, b.z), between(a.direction, b.direction),
            between(a.curvature, b.curvature)};
}

std::span<const Bend> spa_bends() { return corners; }

const Circuit& spa() {
    static const Circuit circuit = lay_out();
    return circuit;
}

}
