#pragma once
#include <string>
#include <string_view>

// Half a pair becomes U+FFFD.
[[nodiscard]] std::string utf8_from_utf16(std::u16string_view text);
[[nodiscard]] bool is_utf16(std::u16string_view text);  // no half pairs
