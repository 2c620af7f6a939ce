#pragma once
#include <string>
#include <string_view>

// 64 hexadecimal digits in lower case.
[[nodiscard]] std::string blake3_hex(std::string_view bytes);
[[nodiscard]] std::string sha256_hex(std::string_view bytes);
