#include "loop/new_session.h"

#include "base/log.h"

#include <algorithm>

namespace loop {

using telemetry::LapPhase;

void NewSession::reader_installed(Instant now) {
    connected_at_ = now;
    identity_.reset();  // that session ended with its connection
    max_lap_since_connect_ = last_lap_;
    max_lap_in_session_ = 0;
}

NewSession::Begun NewSession::step(const telemetry::TelemetryData& frame, const telemetry::PhaseChange& phase,
                                   Instant now) {
    const bool early_out_lap = phase.into(LapPhase::OutLap) && frame.lap_number < 2;
    const std::optional<Identity> current =
        frame.session.session_type
            ? std::optional(Identity{*frame.session.session_type, frame.session.session_index})
            : std::nullopt;
    // Just after a connection a game still changes its mind about its session; only a fallen lap counter
    // counts then.
    const bool recent = connected_at_ && now - *connected_at_ < std::chrono::seconds(60);
    bool is_new = false, is_other = max_lap_in_session_ >= 2;
    if (recent) {
        is_new = early_out_lap && max_lap_since_connect_ >= 2;
        if (is_new) identity_.reset();
    } else {
        const bool has_changed = identity_ && current && *identity_ != *current;
        is_new = early_out_lap || has_changed;
        is_other |= has_changed;
        if (current) identity_ = current;
    }
    last_lap_ = frame.lap_number;
    max_lap_since_connect_ = std::max(max_lap_since_connect_, frame.lap_number);
    max_lap_in_session_ = is_new ? frame.lap_number : std::max(max_lap_in_session_, frame.lap_number);
    if (!is_new) return Begun::nothing;
    log_info("[SESSION] New session detected (lap {}), resetting race finish state", frame.lap_number);
    return is_other ? Begun::session : Begun::first_lap;
}

}
