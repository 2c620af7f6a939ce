#pragma once
#include <cstdint>
#include <optional>
#include <string>

namespace telemetry {

// What a game in its menus may still tell: which car and track the driver has chosen.
struct MenuContext {
    std::string car, track;
    std::optional<std::string> extra;

    bool operator==(const MenuContext&) const = default;
};

// Why a simulator gave nothing.
struct TelemetryError {
    enum class Kind : std::uint8_t {
        GameNotRunning,
        GameInMenus,
        NoData,
        SharedMemoryNotFound,
        ConnectionStale,
        ConnectionFailed,
        PlatformNotSupported,
        ParseError,
        FeatureNotSupported,
        NoNewData,
        NotConnected
    };

    Kind kind;
    std::string detail = {};
    std::optional<MenuContext> menu = {};

    [[nodiscard]] std::string text() const;
    bool operator==(const TelemetryError&) const = default;
};

}
