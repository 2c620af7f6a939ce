#include "loop/overlay_layout.h"

namespace loop {

using namespace std::chrono_literals;

std::optional<OverlayLayout::Request> OverlayLayout::step(const telemetry::TelemetryData& frame,
                                                          Instant now) {
    if (!first_frame_at_) first_frame_at_ = now;
    const std::optional<telemetry::SessionKind> kind = frame.session.kind();
    if (kind && kind != kind_) {
        kind_ = kind;
        kind_since_ = now;
        last_request_.reset();
    }
    if (last_request_ && now - *last_request_ < 1s) return std::nullopt;
    if (kind && now - *kind_since_ >= 3s) {
        last_request_ = now;
        asked_for_kind_ = true;
        return Request{kind};
    }
    // A game that names no session gets its own layout after a while; one that has just named one gets
    // longer.
    const auto patience = kind_ ? 13s : 10s;
    if (asked_for_kind_ || now - *first_frame_at_ < patience) return std::nullopt;
    last_request_ = now;
    return Request{};
}

}
