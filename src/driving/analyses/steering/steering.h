#pragma once
#include "driving/analyses/steering/steering_baseline.h"
#include "driving/readings/steering_reversals.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

struct DrivingSnapshot;

// Counts how often the driver corrects the steering in a corner, and notices a corner that took clearly more
// than is usual for this driver, car and track. A corner is where the car turns, with or without a list.
class Steering {
public:
    void observe(const Tick& tick);
    void lap_done(const Tick& tick) { usual_.save_again(tick); }
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;
    void new_session();  // what is usual stays

    [[nodiscard]] std::optional<float> beside_usual() const { return usual_.lately_beside_median(); }
    // Corrections above 150 km/h, in the corner that began last
    [[nodiscard]] std::uint64_t at_speed() const { return at_speed_; }

private:
    struct Corner {
        double since;
        coaching::TechniqueMoment at;
        SteeringReversals wheel = {};
        std::uint32_t corrections = 0;
        std::uint32_t changes_of_direction = 0;  // of the road, which the hands have to follow
        float bend = 0;                          // where it last bent clearly, signed
    };
    void follow(Corner& corner, const Tick& tick);
    void finish(const Corner& corner, const Tick& tick);
    [[nodiscard]] float threshold(std::uint32_t changes_of_direction) const;

    SteeringBaseline usual_;
    std::optional<Corner> corner_;
    std::uint64_t at_speed_ = 0;
    std::uint64_t corners_ = 0, corrections_ = 0;  // of the session
};

}
