#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/reader/spectator.h"
#include "telemetry/reader/telemetry_error.h"

#include <tl/expected.hpp>

#include <string_view>
#include <utility>

namespace telemetry {

// return failed(Kind::GameInMenus);
[[nodiscard]] inline tl::unexpected<TelemetryError> failed(TelemetryError::Kind kind,
                                                           std::string detail = {}) {
    return tl::unexpected(TelemetryError{kind, std::move(detail)});
}

// A simulator, seen from the program. One implementation a game; used by one thread at a time.
class TelemetryReader {
public:
    virtual ~TelemetryReader() = default;

    virtual tl::expected<void, TelemetryError> connect() = 0;  // may take seconds
    virtual tl::expected<TelemetryData, TelemetryError> read_frame() = 0;
    virtual void disconnect() = 0;
    [[nodiscard]] virtual std::string_view game_name() const = 0;

    [[nodiscard]] virtual bool is_in_menus() const { return false; }
    // It gives no frames, and has not said that its session is over: nothing ends then. The loop looks by
    // itself whether the game still runs.
    [[nodiscard]] virtual bool is_paused() const { return false; }
    // Null: this game cannot be steered.
    [[nodiscard]] virtual SpectatorControls* spectator() { return nullptr; }
};

}
