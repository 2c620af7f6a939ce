#pragma once
#include "base/clock.h"
#include "names/games.h"
#include "telemetry/reader/telemetry_reader.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace telemetry {

// What the readers need of the settings.
struct ReaderOptions {
    std::uint16_t acc_broadcasting_port = 9000;
    std::string acc_broadcasting_password;
    bool spectator_mode = false;
    std::uint16_t forza_udp_port = 5300;
    std::uint16_t f1_udp_port = 20777;
    std::string shared_memory_folder = "/dev/shm";
};

// The connected simulator, shared between the loop and the commands under one lock.
struct ActiveReader {
    std::unique_ptr<TelemetryReader> reader;
    names::GameKind game;
    std::optional<MenuContext> menu_context = {};  // what the game last said from its menus
    Instant last_error_log_at = {};
};

// Builds the game's reader and connects it, which may take seconds.
[[nodiscard]] tl::expected<ActiveReader, TelemetryError> create_telemetry_reader(names::GameKind game,
                                                                                 const ReaderOptions& options,
                                                                                 Instant now);

// The next frame, cleaned of impossible positions; none when nothing usable has arrived.
[[nodiscard]] std::optional<TelemetryData> telemetry_read_frame(ActiveReader& active, Instant now);

}
