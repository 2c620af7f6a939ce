/*
 * Reports a stuck voice once lines have waited 30 s on a hot or in lap with no sound for 16 s. Any
 * other phase, or an empty queue, starts the wait over.
 */
#include "loop/coach/voice_watchdog.h"

namespace loop {

using namespace std::chrono_literals;
using telemetry::LapPhase;

std::optional<VoiceWatchdog::Stuck> VoiceWatchdog::step(bool lines_wait, LapPhase phase, Instant last_sound,
                                                        Instant now) {
    if (!lines_wait || (phase != LapPhase::HotLap && phase != LapPhase::InLap)) {
        waiting_since_.reset();
        return std::nullopt;
    }
    if (!waiting_since_) waiting_since_ = now;
    const bool silent = now - last_sound >= 16s;
    if (now - *waiting_since_ < 30s || !silent) return std::nullopt;
    const auto seconds = [&](Instant since) {
        return std::chrono::duration_cast<std::chrono::seconds>(now - since).count();
    };
    const Stuck stuck{seconds(*waiting_since_), last_sound == Instant() ? 0 : seconds(last_sound)};
    // The wait begins anew, so a lasting silence is reported again only after another 30 s.
    waiting_since_.reset();
    return stuck;
}

}
