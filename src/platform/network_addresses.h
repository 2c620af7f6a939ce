#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace platform {

[[nodiscard]] std::vector<std::uint32_t> own_ipv4_addresses();  // with the loopback address

// Dotted, without the loopback addresses. Where there is no other: "127.0.0.1".
[[nodiscard]] std::vector<std::string> lan_ipv4_addresses();
// Also for what a program of this machine has sent to the whole network.
[[nodiscard]] bool is_address_of_this_machine(std::uint32_t ipv4);

}
