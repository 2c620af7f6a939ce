#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace lan_servers {

using Ipv4 = std::array<std::uint8_t, 4>;

// Four decimal numbers and their dots. A leading zero is refused: elsewhere it would mean octal.
[[nodiscard]] std::optional<Ipv4> parse_ipv4(std::string_view text);

}
