#pragma once
#include <cstdint>
#include <optional>
#include <string_view>

namespace settings {

// Buttons are stored by the virtual-key codes of Windows and a name for each key, on every system.

// "KeyA" for 0x41, "Unknown" for a code that has no name.
[[nodiscard]] std::string_view key_name_for_code(std::uint32_t code);
// Takes also "Unknown(255)", under which older versions stored what had no name.
[[nodiscard]] std::optional<std::uint32_t> key_code_from_name(std::string_view name);

}
