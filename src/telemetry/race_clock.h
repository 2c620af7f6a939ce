#pragma once
#include "telemetry/frame/session.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>

namespace telemetry {

// When the race began, on the game's clock of the session: that one may run from the formation lap on.
class RaceClock {
public:
    void step(const SessionContext& session) {
        if (!(session.session_elapsed_ms >= 0.0F)) return;
        const float clock = *session.session_elapsed_ms;
        const auto phase = session.session_phase.value_or(0);
        const bool is_to_begin = phase >= session_phase::starting && phase < session_phase::running;
        if (is_to_begin) green_at_ms_ = clock;
        if (clock < green_at_ms_) green_at_ms_ = 0;  // it has begun anew
    }
    // 0: with the session, or nobody has seen it
    [[nodiscard]] float green_at_ms() const { return green_at_ms_; }

private:
    float green_at_ms_ = 0;
};

// Of the race. None: the game does not tell the time.
inline std::optional<float> seconds_since_green(const SessionContext& session, float green_at_ms) {
    if (!session.session_elapsed_ms || !std::isfinite(*session.session_elapsed_ms)) return std::nullopt;
    return std::max(*session.session_elapsed_ms - green_at_ms, 0.0F) / 1000;
}

}
