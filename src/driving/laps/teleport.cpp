#include "driving/laps/teleport.h"

#include <utility>

namespace driving {

std::optional<Teleport::Jump> Teleport::step(const telemetry::TelemetryData& frame) {
    if (!frame.normalized_position) return std::nullopt;
    const float here = *frame.normalized_position;
    if (frame.speed >= 5) {
        last_moving_ = here;
        suspected_ = false;
    }
    if (frame.speed >= 5 || !last_moving_) return std::nullopt;
    float moved = here - *last_moving_;  // the lap is a circle
    if (moved > 0.5F) moved -= 1;
    if (moved <= -0.5F) moved += 1;
    const bool crept = moved >= -0.05F && moved <= 0.1F;
    const bool jumped_before = std::exchange(suspected_, !crept);
    return !crept && jumped_before ? std::optional(Jump{*last_moving_, here}) : std::nullopt;
}

void Teleport::settled(const Jump& jump) {
    last_moving_ = jump.to;
    suspected_ = false;
}

}
