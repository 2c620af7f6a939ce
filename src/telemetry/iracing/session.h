#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/iracing/block.h"
#include "telemetry/iracing/session_text.h"

namespace telemetry::iracing {

// `entry` may be null: what the session text says of the current session.
[[nodiscard]] SessionContext session_context(const Row& row, const SessionEntry* entry);
[[nodiscard]] GameSessionStatus game_session_status(const Row& row);
[[nodiscard]] bool is_race(const SessionEntry* entry);

}
