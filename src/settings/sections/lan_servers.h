/*
 * Holds the list of servers entered by hand and the options for refreshing and filtering the
 * server list.
 */
#pragma once
#include "base/record/describe.h"

#include <string>
#include <vector>

namespace settings {

// A server that the user entered by hand.
struct CustomServer {
    std::string name;
    std::string ip;
    // Zero is only the starting value; the description below marks the port as required, along
    // with name and address.
    std::uint16_t port = 0;
    bool enabled = true;
};
constexpr auto description(Of<CustomServer>) {
    using C = CustomServer;
    return record("CustomServer", field<&C::name>(required), field<&C::ip>(required),
                  field<&C::port>(required), field<&C::enabled>());
}

struct LanServersConfig {
    bool enabled = true;
    std::vector<CustomServer> custom_servers;
    std::uint64_t last_fetch_time = 0;
    // The default of 300 is five minutes.
    std::uint64_t refresh_interval = 300;  // seconds
    bool hide_practice_servers = false;
};
constexpr auto description(Of<LanServersConfig>) {
    using C = LanServersConfig;
    return record("LanServersConfig", field<&C::enabled>(), field<&C::custom_servers>(),
                  field<&C::last_fetch_time>(), field<&C::refresh_interval>(),
                  field<&C::hide_practice_servers>());
}

}
