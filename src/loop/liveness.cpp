#include "loop/liveness.h"

#include "base/log.h"
#include "telemetry/frame/session_codes.h"

#include <utility>

namespace loop {

using telemetry::GameSessionStatus;

Liveness::Change Liveness::step(const telemetry::TelemetryData& frame) {
    const GameSessionStatus status = frame.game_session_status;
    const bool live = status == GameSessionStatus::Active
                      || (status == GameSessionStatus::Unknown
                          && frame.session.session_phase == telemetry::session_phase::running);
    const bool left = std::exchange(was_live_, live) && !live;
    if (status != last_status_) {
        log_info("[SESSION_STATUS] Transition: {} -> {} (is_live={})",
                 last_status_ ? name_of(*last_status_) : "None", name_of(status), live);
        last_status_ = status;
    }
    if (!left) return Change::none;
    return status == GameSessionStatus::Paused ? Change::paused : Change::left_session;
}

}
