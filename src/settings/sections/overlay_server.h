#pragma once
#include "base/record/describe.h"

#include <optional>
#include <string>

namespace settings {

// Seconds after the green flag. Absent: no such rule.
struct BroadcastSessionRules {
    std::optional<std::uint32_t> pit_window_open_seconds;
    std::optional<std::uint32_t> pit_window_close_seconds;
};
constexpr auto description(Of<BroadcastSessionRules>) {
    using C = BroadcastSessionRules;
    return record("BroadcastSessionRules", field<&C::pit_window_open_seconds>(),
                  field<&C::pit_window_close_seconds>());
}

struct VirtualSafetyCarSettings {
    std::uint16_t speed_limit_kmh = 50;
    std::uint16_t speed_tolerance_kmh = 5;
    std::uint32_t time_tolerance_ms = 1000;
};
constexpr auto description(Of<VirtualSafetyCarSettings>) {
    using C = VirtualSafetyCarSettings;
    return record("VirtualSafetyCarSettings", field<&C::speed_limit_kmh>(), field<&C::speed_tolerance_kmh>(),
                  field<&C::time_tolerance_ms>());
}

// The server of stream pages and race control; it runs in the broadcast edition only.
struct OverlayServerConfig {
    bool enabled = true;
    std::uint16_t port = 5175;
    std::uint8_t update_rate_hz = 60;
    std::string password;
    std::string race_control_pin;  // empty: race control refuses every request
    bool bind_lan = false;         // else only this machine reaches it
    std::string race_control_room_id;
    std::string race_control_room_token;
    std::int64_t race_control_token_created_at_ms = 0;  // since 1970; 0: there is none
    bool race_control_share_to_website = false;
    BroadcastSessionRules session_rules;
    VirtualSafetyCarSettings vsc;
};
constexpr auto description(Of<OverlayServerConfig>) {
    using C = OverlayServerConfig;
    return record("OverlayServerConfig", field<&C::enabled>(), field<&C::port>(), field<&C::update_rate_hz>(),
                  field<&C::password>(secret), field<&C::race_control_pin>(secret), field<&C::bind_lan>(),
                  field<&C::race_control_room_id>(), field<&C::race_control_room_token>(secret),
                  field<&C::race_control_token_created_at_ms>(), field<&C::race_control_share_to_website>(),
                  field<&C::session_rules>(), field<&C::vsc>());
}

}
