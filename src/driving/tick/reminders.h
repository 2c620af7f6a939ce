#pragma once
#include "driving/tick/tick.h"

#include <algorithm>
#include <cstdint>
#include <utility>

namespace driving {

// Of what costs the driver time on every lap until he has done it. He may have missed the call, so it comes
// twice more; then he knows, and has decided otherwise. Who still has not done it when he comes from a stop
// may have forgotten to order it there, and is told anew.
class Reminders {
public:
    [[nodiscard]] bool is_due(const Tick& tick) const {
        constexpr double least_s = 180;
        const double two_laps_s = 2 * double{tick.pace.value_or(0)};
        return told_ == 0 || stops_ != tick.own_pits.stops
               || (told_ <= most && tick.now - last_ >= std::max(least_s, two_laps_s));
    }
    // `stops`: how many he had made by then
    void has_heard(double at, std::int32_t stops) {
        last_ = at;
        told_ = std::exchange(stops_, stops) == stops ? told_ + 1 : 1;
    }

private:
    static constexpr int most = 2;
    int told_ = 0;  // since the last stop
    std::int32_t stops_ = 0;
    double last_ = 0;  // s
};

}
