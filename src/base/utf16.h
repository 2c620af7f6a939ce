#pragma once
#include <string>
#include <string_view>

// Half a pair becomes U+FFFD.
[[nodiscard]] std::string utf8_from_utf16(std::u16string_view text);
[[nodiscard]] std::u16string utf16_from_utf8(std::string_view text);  // of valid UTF-8
[[nodiscard]] bool is_utf16(std::u16string_view text);                // no half pairs
