#pragma once
#include "base/clock.h"
#include "names/games.h"
#include "telemetry/reader/reader_options.h"
#include "telemetry/reader/telemetry_reader.h"

#include <memory>
#include <optional>

namespace telemetry {

// The connected simulator, shared between the loop and the commands under one lock.
struct ActiveReader {
    std::unique_ptr<TelemetryReader> reader;
    names::GameKind game;
    std::optional<MenuContext> menu_context = {};  // what the game last said from its menus
    Instant last_error_log_at = {};
    bool has_lost_game = false;  // by its last answer, and not merely without a frame, as in menus
};

// Builds the game's reader and connects it, which may take seconds. The reader keeps the clock.
[[nodiscard]] tl::expected<ActiveReader, TelemetryError> create_telemetry_reader(names::GameKind game,
                                                                                 const ReaderOptions& options,
                                                                                 const Clock& clock);

// The next frame, cleaned of impossible positions; none when nothing usable has arrived.
[[nodiscard]] std::optional<TelemetryData> telemetry_read_frame(ActiveReader& active, Instant now);

}
