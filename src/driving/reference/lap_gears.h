#pragma once
#include "names/corner.h"
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace driving {

// The gears in which a lap was driven.
class LapGears {
public:
    explicit LapGears(std::span<const telemetry::TelemetryData> lap);

    struct Point {
        float distance, speed;
        std::int32_t gear;
    };
    // Where the car was slowest between entry and exit
    [[nodiscard]] std::optional<Point> apex_of(const names::CornerDefinition& corner) const;

private:
    std::vector<Point> points_;  // by distance
};

}
