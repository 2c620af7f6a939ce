#include "loop/new_session.h"

#include "base/log.h"

#include <algorithm>

namespace loop {

using telemetry::LapPhase;

void NewSession::reader_installed(Instant now) {
    connected_at_ = now;
    identity_.reset();  // that session ended with its connection
    max_lap_since_connect_ = last_lap_;
}

bool NewSession::step(const telemetry::TelemetryData& frame, const telemetry::PhaseChange& phase,
                      Instant now) {
    const bool early_out_lap = phase.into(LapPhase::OutLap) && frame.lap_number < 2;
    const std::optional<Identity> current =
        frame.session.session_type
            ? std::optional(Identity{*frame.session.session_type, frame.session.session_index})
            : std::nullopt;
    // Just after a connection a game still changes its mind about its session; only a fallen lap counter
    // counts then.
    const bool recent = connected_at_ && now - *connected_at_ < std::chrono::seconds(60);
    bool is_new = false;
    if (recent) {
        is_new = early_out_lap && max_lap_since_connect_ >= 2;
        if (is_new) identity_.reset();
    } else {
        is_new = early_out_lap || (identity_ && current && *identity_ != *current);
        if (current) identity_ = current;
    }
    last_lap_ = frame.lap_number;
    max_lap_since_connect_ = std::max(max_lap_since_connect_, frame.lap_number);
    if (is_new)
        log_info("[SESSION] New session detected (lap {}), resetting race finish state", frame.lap_number);
    return is_new;
}

}
