#pragma once
#include "names/games.h"
#include "telemetry/frame/telemetry_data.h"

namespace setups {

// Games that tell the weather tell 0 °C for the first seconds of a session.
[[nodiscard]] bool temperatures_ready(const telemetry::SessionContext& session, names::GameKind game);

// Notices that the car needs another setup, also in the garage.
class SessionWatch {
public:
    struct News {
        bool new_session = false, weather_turned = false;
    };
    // `session`: as the events of the drive count them. Just after a connection a game may only correct its
    // kind.
    [[nodiscard]] News step(const telemetry::TelemetryData& frame, std::uint32_t session);
    // The next one is new, however alike it looks.
    void session_was_left() { prepared_for_.reset(); }

private:
    struct Key {
        std::uint32_t session;
        std::optional<std::uint8_t> type;

        bool operator==(const Key&) const = default;
    };
    std::optional<Key> prepared_for_;
    bool wet_ = false;
};

}
