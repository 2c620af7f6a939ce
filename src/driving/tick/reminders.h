#pragma once
#include "driving/tick/tick.h"

#include <algorithm>

namespace driving {

// Of what costs the driver time on every lap until he has done it. He may have missed the call, so it comes
// twice more; then he knows, and has decided otherwise.
class Reminders {
public:
    [[nodiscard]] bool is_due(const Tick& tick) const {
        constexpr double least_s = 180;
        const double two_laps_s = 2 * double{tick.pace.value_or(0)};
        return told_ == 0 || (told_ <= most && tick.now - last_ >= std::max(least_s, two_laps_s));
    }
    void has_heard(double at) {
        last_ = at;
        ++told_;
    }

private:
    static constexpr int most = 2;
    int told_ = 0;
    double last_ = 0;  // s
};

}
