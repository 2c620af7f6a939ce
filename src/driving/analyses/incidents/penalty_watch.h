#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>
#include <string>

namespace driving {

// The text that tells of it. `seconds`: 0: none that the game tells
[[nodiscard]] std::string penalty_key(telemetry::Penalty penalty, float seconds);
// Of what the driver owes now. A sum holds seconds that nobody serves: they are added at the flag.
[[nodiscard]] float penalty_seconds(const telemetry::TelemetryData& frame);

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
