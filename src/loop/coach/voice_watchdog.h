#pragma once
#include "base/clock.h"
#include "telemetry/lap_phase.h"

#include <optional>

namespace loop {

// Notices that lines wait on a flying lap while no sound has come for long: a broken voice must not keep
// stale advice queued.
class VoiceWatchdog {
public:
    struct Stuck {
        std::int64_t waited_s, silent_s;
    };

    void line_handed_over(Instant now) { waiting_since_ = now; }
    // `last_sound`: the epoch when there was none yet.
    std::optional<Stuck> step(bool lines_wait, telemetry::LapPhase phase, Instant last_sound, Instant now);

private:
    std::optional<Instant> waiting_since_;
};

}
