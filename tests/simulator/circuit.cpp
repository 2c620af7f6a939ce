/*
 * Describes the tracks as lists of bends and turns the chosen one into a line of points, one per
 * metre. `drive_at` picks the layout, `circuit` lays it out at its first call and keeps it, and
 * `Circuit::at` interpolates between the points. Because of that, `drive_at` has to come before
 * the first use of `circuit`; a later call would change only `bends` and `driven_track`.
 */
#include "circuit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace simulator {
namespace {

using std::numbers::pi;

// Middle and length in metres, turn in degrees. The turns add up to 360, so that the lap ends in
// the direction in which it began; a changed bend needs a counterpart elsewhere.
constexpr std::array<Bend, 17> spa_bends{{{360, 156.48, 120},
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
// The long ones are taken flat out.
constexpr std::array<Bend, 20> imola_bends{
    {{280, -29.44, 420},  {710, -42.74, 70},  {765, 74.30, 80},     {824, -38.82, 76},   {1075, -55.82, 420},
     {1362, -32.65, 90},  {1431, 65.50, 90},  {1727, -150.61, 170}, {2030, 14.59, 380},  {2332, -84.60, 190},
     {2600, -18.78, 250}, {2793, 37.10, 90},  {2871, 98.96, 120},   {3140, -38.93, 320}, {3370, 54.80, 56},
     {3414, -58.09, 56},  {3760, 19.35, 420}, {4150, -91.39, 120},  {4269, -83.69, 130}, {4600, 0.97, 420}}};

// As long as the real one and with as many corners, but all alike
constexpr int nordschleife_length = 25'378;
// One bend about every 352 m. 36 turns of 70 and 36 of -60 degrees make 360 in all.
constexpr auto nordschleife_bends = [] {
    std::array<Bend, 72> bends{};
    for (std::size_t i = 0; i < bends.size(); ++i)
        bends[i] = {(static_cast<double>(i) + 0.5) * nordschleife_length / bends.size(),
                    i % 2 == 0 ? 70.0 : -60.0, 120};
    return bends;
}();
// Two half circles with their middles at a quarter and three quarters of the 850 m, which leaves
// straights of 135 m.
constexpr std::array<Bend, 2> oval_bends{{{212.5, -180, 290}, {637.5, -180, 290}}};

struct Layout {
    std::string_view name;
    int length;  // m
    std::span<const Bend> bends;
};
// In the order of Track: `layout_of` uses its value as the index, and `drive_at` turns a position
// back into a Track.
constexpr std::array layouts{Layout{"spa", 7004, spa_bends}, Layout{"imola", 4909, imola_bends},
                             Layout{"nordschleife", nordschleife_length, nordschleife_bends},
                             Layout{"oval", 850, oval_bends}};
Track driven = Track::spa;
const Layout& layout_of(Track track) { return layouts.at(static_cast<std::size_t>(track)); }

// Each bend swells from 0 at its ends to twice its mean curvature in the middle, and adds up to
// just its turn. Spa's first, 156.48 degrees over 120 m, has a mean of 0.0228 per metre and a peak
// of 0.0455, a radius of 22 m. Where bends overlap, their curvatures are added.
double curvature_at(const Layout& layout, double metres) {
    double curvature = 0;
    for (const Bend& corner : layout.bends) {
        const double from_middle = metres - corner.middle;
        if (std::fabs(from_middle) <= corner.length / 2)
            curvature +=
                corner.turn * pi / 180 / corner.length * (1 + std::cos(2 * pi * from_middle / corner.length));
    }
    return curvature;
}

Circuit lay_out(const Layout& layout) {
    constexpr int steps = 10;  // within a metre
    constexpr double step = 1.0 / steps;
    // One full wave per lap between 5 and 95 m, so the end meets the height of the start.
    const auto height_at = [=](double metres) { return 50 + 45 * std::sin(2 * pi * metres / layout.length); };
    Circuit circuit;
    Circuit::Point at{
        .x = -420, .y = height_at(0), .z = 310, .direction = 0, .curvature = curvature_at(layout, 0)};
    for (int metre = 0; metre < layout.length; ++metre) {
        circuit.points.push_back(at);
        for (int i = 0; i < steps; ++i) {
            // Half the turn is made before the step and half after it, so each step goes along the
            // mean direction, which keeps the error of the path small.
            const double half_turn = curvature_at(layout, metre + (i + 0.5) * step) * step / 2;
            at.direction += half_turn;
            at.x += std::sin(at.direction) * step;
            at.z += std::cos(at.direction) * step;
            at.direction += half_turn;
        }
        at.y = height_at(metre + 1);
        at.curvature = curvature_at(layout, metre + 1);
    }
    // One point more than there are metres, so that the last metre, too, has an end to interpolate
    // to.
    circuit.points.push_back(at);
    return circuit;
}

}  // namespace

// `metres` must not be negative. The index stops at the last pair of points, so the full length
// gives the last point, and anything beyond it is carried on in a straight line. The direction is
// summed up without wrapping at a full circle, so it can be interpolated like the rest.
Circuit::Point Circuit::at(double metres) const {
    const auto metre = std::min(static_cast<std::size_t>(metres), points.size() - 2);
    const Point &a = points[metre], &b = points[metre + 1];
    const auto between = [part = metres - static_cast<double>(metre)](double from, double to) {
        return from + (to - from) * part;
    };
    return {between(a.x, b.x), between(a.y, b.y), between(a.z, b.z), between(a.direction, b.direction),
            between(a.curvature, b.curvature)};
}

const Circuit& spa() {
    static const Circuit circuit = lay_out(layout_of(Track::spa));
    return circuit;
}

// An unknown name means Spa.
void drive_at(std::string_view track) {
    const auto* layout = std::ranges::find(layouts, track, &Layout::name);
    driven = layout == layouts.end() ? Track::spa : static_cast<Track>(layout - layouts.begin());
}
Track driven_track() { return driven; }

const Circuit& circuit() {
    static const Circuit circuit = lay_out(layout_of(driven));
    return circuit;
}
std::span<const Bend> bends() { return layout_of(driven).bends; }

}  // namespace simulator
