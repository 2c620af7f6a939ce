#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>

namespace driving {

// What keeps the driver from his own pace. A corner, a sector or a lap under it tells nothing of how well he
// drives: nobody compares it, or blames him for it.
enum class Hindrance : std::uint8_t { none, yellow_flag, off_road, slower_car };

class Hindrances {
public:
    // `is_held_up`: a car is close ahead
    [[nodiscard]] Hindrance step(const telemetry::TelemetryData& frame, bool is_held_up, double now);

private:
    std::optional<double> off_since_, held_up_since_;  // s
    Hindrance last_ = Hindrance::none;
    double last_at_ = 0;
};

}
