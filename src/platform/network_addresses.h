#pragma once
#include <string>
#include <vector>

namespace platform {

// Dotted, in the system's order, without the loopback addresses. Where there is no other: "127.0.0.1".
[[nodiscard]] std::vector<std::string> lan_ipv4_addresses();

}
