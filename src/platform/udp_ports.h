#pragma once
#include <cstdint>

namespace platform {

// Whether some program listens on this UDP port.
[[nodiscard]] bool udp_port_in_use(std::uint16_t port);

}
