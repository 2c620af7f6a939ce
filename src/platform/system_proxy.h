#pragma once
#include <string>

namespace platform {

// As libcurl takes them.
struct SystemProxy {
    std::string address;  // empty: none
    std::string not_for;  // hosts that are asked without it
};
// For this address, as the user has set it where libcurl does not look by itself. May ask the network.
[[nodiscard]] SystemProxy system_proxy(const std::string& address);

}
