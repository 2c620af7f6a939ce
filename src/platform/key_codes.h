#pragma once
#include <array>
#include <cstdint>
#include <string>

namespace platform {

struct KeyCap {
    std::string place;  // as XKB names it: "FK09", "KP7", "AD01"
    char letter = 0;    // 'A' to 'Z' when that is printed on it
};
using Keyboard = std::array<KeyCap, 256>;  // by the X server's key number

// The virtual-key code of Windows for each key, by which bindings are stored; 0 for a key that has none.
// Letters go by what is printed on them, all else by its place. Only the two Enter keys share a code.
[[nodiscard]] std::array<std::uint8_t, 256> key_codes(const Keyboard& keyboard);

}
