#pragma once
#include "coaching/queue/modes.h"

namespace driving {

using coaching::MentalState;

// What the driving says about the driver. The first four run from 0 to 1.
struct Signs {
    float calm = 0.5F;            // how evenly the driver works
    float overdriving = 0;        // asking too much of the car
    float usual_overdriving = 0;  // its peak on a usual lap: so much the road asks, or his way to drive
    float holding_back = 0;       // not trusting it
    int calm_laps = 0;            // one after another
    bool is_coached = false;      // a corner still costs time lap after lap
    bool is_shaken = false;       // a mistake, and no quiet minute since
    bool may_tilt = false;        // ... not long ago
};

// Puts a name to it. Moods change slowly: what lasts a moment changes nothing, and each name has to hold for
// a while before it counts.
class StateOfMind {
public:
    MentalState step(const Signs& signs, double seconds);

    [[nodiscard]] MentalState now() const { return now_; }
    [[nodiscard]] const Signs& smoothed() const { return smooth_; }

private:
    [[nodiscard]] MentalState choose(const Signs& signs) const;

    Signs smooth_;
    MentalState now_ = MentalState::calm, next_ = MentalState::calm;
    double chosen_s_ = 0;    // how long ago `next_` was chosen
    double patience_s_ = 0;  // how long it has to hold
};

}
