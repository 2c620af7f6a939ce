#pragma once
#include "driving/readings/steering_reversals.h"
#include "driving/tick/tick.h"

#include <limits>
#include <optional>

namespace driving {

// What hands and feet did over some time.
struct Movement {
    float seconds = 0;
    float reversals = 0;            // of the wheel
    float throttle = 0, brake = 0;  // pedal travel up and down, in whole pedals

    void add(const Movement& more);
    void fade(float kept);
    // From 0, hectic, to 1, calm. None when they hardly moved at all.
    [[nodiscard]] std::optional<float> calmness() const;
};

// How calmly the driver handles the car: now, and over whole laps.
struct Handling {
    void observe(const Tick& tick);
    void lap_done(const LapResult& lap);
    void forget_lap() { lap_ = {}; }  // an easy one breaks no rhythm

    // Of the last seconds; none until there are enough of them at speed
    [[nodiscard]] std::optional<float> calmness() const;
    [[nodiscard]] int calm_laps() const { return calm_laps_; }  // one after another
    [[nodiscard]] std::optional<float> last_lap() const { return last_lap_; }

private:
    struct Moment {
        double at;
        float throttle, brake;
    };
    std::optional<Moment> before_;
    std::optional<double> faded_at_;
    SteeringReversals wheel_;
    Movement lately_, lap_;
    std::optional<float> last_lap_;
    int calm_laps_ = 0;
    double quickest_calm_s_ = std::numeric_limits<double>::infinity();  // of them
};

}
