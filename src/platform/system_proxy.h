#pragma once
#include <string>

namespace platform {

// As libcurl takes them.
struct SystemProxy {
    std::string address;  // empty: none
    std::string not_for;  // hosts that are asked without it
};
// That the user has set where libcurl does not look by itself.
[[nodiscard]] SystemProxy system_proxy();

}
