#pragma once
#include "base/clock.h"
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>

namespace loop {

// Chooses the moment at which the overlay layout of the driven session is asked for.
class OverlayLayout {
public:
    struct Request {
        std::optional<telemetry::SessionKind> kind;  // none: the game's own layout
    };

    std::optional<Request> step(const telemetry::TelemetryData& frame, bool names_sessions, Instant now);

private:
    std::optional<Instant> first_frame_at_, kind_since_, last_request_;
    std::optional<telemetry::SessionKind> kind_;
    bool asked_for_kind_ = false;
};

}
