#pragma once
#include "telemetry/shared/now_and_then.h"

#include <cstddef>
#include <optional>
#include <utility>

namespace telemetry {

// Anybody on the network can send junk to a port of ours, as fast as they like. The log must not follow.
class Refusals {
public:
    // Counts one. When a line is due: how many it stands for.
    std::optional<std::size_t> count(Instant now) {
        ++untold_;
        return tells_.is_due(now) ? std::optional(std::exchange(untold_, 0)) : std::nullopt;
    }

private:
    NowAndThen tells_{std::chrono::seconds(10)};
    std::size_t untold_ = 0;
};

}
