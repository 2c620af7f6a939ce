#pragma once
#include <limits>

// Times of the queue are seconds of the loop's clock. When that has jumped back, a cooldown counts as over.
namespace coaching {

constexpr double never = -std::numeric_limits<double>::infinity();
[[nodiscard]] constexpr double age(double time, double now) {
    return time <= now ? now - time : std::numeric_limits<double>::infinity();
}

}
