#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>

namespace driving {

// How the tyres wear over a stint, by their state at the end of each lap.
class StintTracker {
public:
    // Called on every tick; another key is another stint.
    void update(std::uint64_t stint_key, std::uint32_t lap, const telemetry::Told<telemetry::Wheels>& wear);

    // By how many percentage points `wheel` has worn more than `other`; 0 while too few laps are known.
    [[nodiscard]] float pair_asymmetry(std::size_t wheel, std::size_t other) const;
    [[nodiscard]] std::size_t laps() const { return wear_.size(); }

private:
    std::optional<std::uint64_t> key_;
    std::deque<telemetry::Wheels> wear_;
    std::uint32_t last_lap_ = 0;
};

}
