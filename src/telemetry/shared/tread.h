#pragma once
#include "telemetry/frame/session.h"

#include <algorithm>
#include <cstddef>

namespace telemetry {

// Games measure the tread of a tyre from left to right; a frame tells it from the side towards the middle of
// the car. Wheels in the order of the frame.
constexpr Vec3 tread_from_inside(std::size_t wheel, const Vec3& from_left) {
    const bool is_on_the_left = wheel % 2 == 0;
    return is_on_the_left ? Vec3{from_left[2], from_left[1], from_left[0]} : from_left;
}

// The same for all four, of three rows of wheels
constexpr std::array<Vec3, 4> treads_from_inside(const Wheels& left, const Wheels& centre,
                                                 const Wheels& right) {
    std::array<Vec3, 4> treads{};
    for (std::size_t i = 0; i < treads.size(); ++i)
        treads[i] = tread_from_inside(i, {left[i], centre[i], right[i]});
    return treads;
}

// Per cent, by the share of the tread that is left
constexpr Wheels wear_of(Wheels left) {
    for (float& share : left) share = 100 * (1 - std::clamp(share, 0.0F, 1.0F));
    return left;
}

constexpr Wheels means(const std::array<Vec3, 4>& treads) {
    Wheels temperatures{};
    for (std::size_t i = 0; i < treads.size(); ++i)
        temperatures[i] = (treads[i][0] + treads[i][1] + treads[i][2]) / 3;
    return temperatures;
}

}
