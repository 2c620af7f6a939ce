#pragma once
#include <deque>
#include <limits>

namespace driving {

// Notices that the wheel, after it was turned one way, is turned back the other.
class SteeringReversals {
public:
    // `angle` in degrees. True once each time.
    [[nodiscard]] bool step(double now, float angle);

private:
    enum class Way { none, left, right };
    struct Sample {
        double at;
        float angle;
    };
    std::deque<Sample> lately_;
    static constexpr double never = -std::numeric_limits<double>::infinity();
    double next_at_ = never, reversed_at_ = never;
    Way way_ = Way::none;
};

}
