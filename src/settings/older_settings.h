#pragma once
#include "settings/settings.h"

namespace settings {

// Puts what older versions wrote into today's terms.
void bring_up_to_date(Config& config);

// Ports below 1024 belong to the system: such a one becomes the default.
[[nodiscard]] std::uint16_t clamp_udp_port(std::uint16_t port, std::uint16_t otherwise, std::string_view key);

}
