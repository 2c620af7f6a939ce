#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/shared/now_and_then.h"

namespace driving {

// Whether a car close ahead holds the driver up, so that their times say little. A car within a metre is no
// other car: some games list the driver's own, or its ghost.
class TrafficHold {
public:
    [[nodiscard]] bool step(const telemetry::TelemetryData& frame, float track_length, Instant now);

private:
    telemetry::NowAndThen ghost_log_{std::chrono::seconds(60)};
};

}
