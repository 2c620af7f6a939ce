#pragma once
#include "base/page_event.h"
#include "telemetry/packet_monitor.h"

#include <cstdint>
#include <optional>
#include <string>

namespace loop {

struct ConnectionStatus {
    bool connected = false;
    std::string game_id;
    std::optional<bool> broadcasting_connected;  // only for a game that has such a connection
};
constexpr auto description(Of<ConnectionStatus>) {
    using S = ConnectionStatus;
    return record("ConnectionStatus", field<&S::connected>(), field<&S::game_id>(),
                  field<&S::broadcasting_connected>());
}
inline constexpr PageEvent<ConnectionStatus> connection_status_changed{"connection-status-changed"};

struct SessionChange {
    std::uint8_t session_phase = 0;
    bool new_session = false;  // not merely another out lap
};
constexpr auto description(Of<SessionChange>) {
    return record("SessionChange", field<&SessionChange::session_phase>(),
                  field<&SessionChange::new_session>());
}
inline constexpr PageEvent<SessionChange> session_changed{"session-changed"};

struct PerformanceStatus {
    telemetry::PacketStatus status = telemetry::PacketStatus::Stable;
    float stability_score = 0, telemetry_rate_hz = 0, jitter_ms = 0;
};
constexpr auto description(Of<PerformanceStatus>) {
    using S = PerformanceStatus;
    return record("PerformanceStatus", field<&S::status>(), field<&S::stability_score>(),
                  field<&S::telemetry_rate_hz>(), field<&S::jitter_ms>());
}
inline constexpr PageEvent<PerformanceStatus> performance_status_changed{"performance-status-changed"};

inline constexpr PageEvent<> setup_recommendations_refresh{"setup-recommendations-refresh"};

}
