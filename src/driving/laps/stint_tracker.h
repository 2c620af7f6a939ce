#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>

namespace driving {

// The tyres at the end of one lap.
struct StintSample {
    telemetry::Wheels tyre_wear{};
    double time = 0;  // s
};

// How the tyres fared over a stint, one sample a lap.
class StintTracker {
public:
    // Called on every tick; another key is another stint.
    void update(std::uint64_t stint_key, std::uint32_t lap, const telemetry::TelemetryData& frame,
                double time);

    // By how much more `wheel` has worn than `other`; 0 while too few laps are known.
    [[nodiscard]] float pair_asymmetry(std::size_t wheel, std::size_t other) const;
    [[nodiscard]] const std::deque<StintSample>& samples() const { return samples_; }

private:
    std::optional<std::uint64_t> key_;
    std::deque<StintSample> samples_;
    std::uint32_t last_lap_ = 0;
};

}
