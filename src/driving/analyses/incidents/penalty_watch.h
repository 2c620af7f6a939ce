#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>

namespace driving {

// Notices a new penalty.
class PenaltyWatch {
public:
    // The seconds that have come on top; 0 for one that is served otherwise, none when nothing is new.
    [[nodiscard]] std::optional<float> step(const telemetry::TelemetryData& frame);

private:
    std::uint8_t type_ = 0;
    float seconds_ = 0;
};

}
