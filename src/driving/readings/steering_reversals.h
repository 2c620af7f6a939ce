#pragma once
#include <limits>
#include <vector>

namespace driving {

// Notices that the wheel, after it was turned one way, is turned back the other.
class SteeringReversals {
public:
    SteeringReversals() = default;
    // Less than three tenths of `amplitude`, in degrees, is the road's doing.
    explicit SteeringReversals(float amplitude) : amplitude_(amplitude) {}

    // `angle` in degrees. True once each time.
    [[nodiscard]] bool step(double now, float angle);
    void reset();

private:
    enum class Way { none, left, right };
    struct Sample {
        double at;
        float angle;
    };
    float amplitude_ = 15;
    std::vector<Sample> lately_;
    static constexpr double never = -std::numeric_limits<double>::infinity();
    double next_at_ = never, reversed_at_ = never;
    Way way_ = Way::none;
};

}
