#pragma once
#include "telemetry/acc/pages.h"
#include "telemetry/reader/telemetry_error.h"

#include <tl/expected.hpp>

namespace telemetry::acc {

// Whether the game writes its pages, and whether they are this game's. Takes a moment. Attempts follow each
// other every few seconds until the game is there, so only what has changed is logged.
[[nodiscard]] tl::expected<void, TelemetryError> connect_to_pages(Pages& pages);

// Why the pages stand still in the middle of a session.
void log_why_stale(const Page& graphics);

}
