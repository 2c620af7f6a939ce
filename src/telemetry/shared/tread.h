#pragma once
#include "telemetry/frame/session.h"

#include <cstddef>

namespace telemetry {

// Games measure the tread of a tyre from left to right; a frame tells it from the side towards the middle of
// the car. Wheels in the order of the frame.
constexpr Vec3 tread_from_inside(std::size_t wheel, const Vec3& from_left) {
    const bool is_on_the_left = wheel % 2 == 0;
    return is_on_the_left ? Vec3{from_left[2], from_left[1], from_left[0]} : from_left;
}

}
