#include "telemetry/story/teleport.h"

#include <utility>

namespace telemetry {

std::optional<CarriedOff> Teleport::step(const TelemetryData& frame) {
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
    if (crept || !jumped_before) return std::nullopt;
    suspected_ = false;
    return CarriedOff{*std::exchange(last_moving_, here), here};
}

}
