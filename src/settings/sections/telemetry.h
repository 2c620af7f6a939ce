#pragma once
#include "base/record/describe.h"

#include <string>

namespace settings {

// Which simulator is read, and how those are reached that send their data over the network.
struct TelemetryConfig {
    std::string selected_game = "acc";
    std::uint16_t acc_broadcasting_port = 9000;
    std::string acc_broadcasting_password = "qjz";  // what the simulator itself ships with, no lock of ours
    bool spectator_mode = false;
    std::uint16_t forza_udp_port = 5300;
    std::uint16_t f1_udp_port = 20777;
};
constexpr auto description(Of<TelemetryConfig>) {
    using C = TelemetryConfig;
    return record("TelemetryConfig", field<&C::selected_game>(), field<&C::acc_broadcasting_port>(),
                  field<&C::acc_broadcasting_password>(secret), field<&C::spectator_mode>(),
                  field<&C::forza_udp_port>(), field<&C::f1_udp_port>());
}

}
