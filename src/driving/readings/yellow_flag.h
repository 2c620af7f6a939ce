#pragma once
#include "telemetry/frame/session.h"
#include "telemetry/frame/session_codes.h"

namespace driving {

// Nobody may overtake: a yellow flag is out, here or everywhere, or a safety car, real or virtual.
[[nodiscard]] inline bool is_under_yellow(const telemetry::SessionContext& session) {
    return session.is_neutralized() || session.global_yellow == true
           || session.flag_status == telemetry::flag_status::yellow;
}

}
