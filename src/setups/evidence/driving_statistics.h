#pragma once
#include "driving/readings/steering_reversals.h"
#include "setups/evidence/moment.h"

namespace setups::evidence {

// How the car moved and the driver worked over a lap. None: not measured.
struct Transients {
    std::optional<float> front_load_ratio, weight_transfer_variation;  // the front's share of the travel
    std::optional<float> steering_correlation;                         // with the lateral force
    std::optional<float> steering_smoothness;                          // corrections a minute, up to 100
    float overlap_time = 0;                                            // s on both pedals
    std::uint32_t overlap_events = 0;
    PerAxle<float> oscillation_mm_s2{};  // root mean square
    std::uint32_t oscillation_samples = 0;
};

class DrivingStatistics {
public:
    void see(const Moment& moment);
    [[nodiscard]] Transients figures() const;
    void begin_lap() { sums_ = {}; }

private:
    struct Moments {
        double count = 0, sum = 0, squares = 0;

        void add(double value) { ++count, sum += value, squares += value * value; }
        [[nodiscard]] double mean() const { return sum / count; }
        [[nodiscard]] double deviation() const {
            return std::sqrt(std::max(squares / count - mean() * mean(), 0.0));
        }
    };
    struct Sums {
        Moments front_share, steering, lateral_g;
        double steering_times_g = 0, overlap_s = 0, steering_s = 0;
        std::uint32_t overlaps = 0, reversals = 0;
        PerAxle<Moments> acceleration;
    };
    void follow_suspension(const Moment& moment, double dt);
    void follow_steering(const Moment& moment, double dt);

    Sums sums_;
    std::optional<double> seen_at_;
    std::optional<PerAxle<double>> travel_, travel_rate_;
    EventLatch overlap_;
    driving::SteeringReversals wheel_{10};
};

}
