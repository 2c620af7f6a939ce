#include "loop/overlay_layout.h"

namespace loop {

using namespace std::chrono_literals;

std::optional<OverlayLayout::Request> OverlayLayout::step(const telemetry::TelemetryData& frame,
                                                          bool names_sessions, Instant now) {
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
    // Without a session the game's own layout comes after a while, or after longer when one has just been
    // named. Where none will ever be, nothing is worth waiting for.
    const auto patience = !names_sessions ? 0s : kind_ ? 13s : 10s;
    if (asked_for_kind_ || now - *first_frame_at_ < patience) return std::nullopt;
    last_request_ = now;
    return Request{};
}

}
