#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace loop {

// Whether the driver is in a running session.
class Liveness {
public:
    enum class Change : std::uint8_t { none, paused, left_session };

    Change step(const telemetry::TelemetryData& frame);

private:
    bool was_live_ = false;
    std::optional<telemetry::GameSessionStatus> last_status_;
};

}
