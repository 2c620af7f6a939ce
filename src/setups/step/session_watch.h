#pragma once
#include "names/games.h"
#include "telemetry/frame/telemetry_data.h"

namespace setups {

// Games that tell the weather tell 0 °C for the first seconds of a session.
[[nodiscard]] bool temperatures_ready(const telemetry::SessionContext& session, names::GameKind game);

// Notices that the car needs another setup. Unlike the loop's own watch it also answers in the garage. It is
// not shown pauses and replays, in which games tell another phase.
class SessionWatch {
public:
    struct News {
        bool new_session = false, weather_turned = false;
        std::string why;  // for the log; may be empty
    };
    [[nodiscard]] News step(const telemetry::TelemetryData& frame, names::GameKind game);
    // Through the game's menus: the next one is new, however alike it looks.
    void session_was_left() { was_left_ = true; }

private:
    struct Key {
        std::optional<std::uint8_t> type;
        std::optional<std::int32_t> index;

        bool operator==(const Key&) const = default;
    };
    [[nodiscard]] std::string sign_of_a_restart(const telemetry::TelemetryData& frame, bool is_ready) const;

    std::optional<Key> key_;
    bool was_left_ = false;
    // Of the frame before
    std::optional<std::uint8_t> type_, phase_;
    std::optional<float> time_left_ms_;
    std::int32_t lap_ = 0;
    bool wet_ = false;
};

}
