#pragma once
#include <string>
#include <string_view>

// BLAKE3, 64 hexadecimal digits in lower case.
[[nodiscard]] std::string blake3_hex(std::string_view bytes);
