#pragma once
#include "base/clock.h"

#include <optional>

namespace telemetry {

// For what happens 30 times a second and is worth a line of the log once in a while.
class NowAndThen {
public:
    explicit constexpr NowAndThen(std::chrono::seconds interval) : interval_(interval) {}

    bool is_due(Instant now) {
        if (last_ && now - *last_ < interval_) return false;
        last_ = now;
        return true;
    }

private:
    std::chrono::seconds interval_;
    std::optional<Instant> last_;
};

}
