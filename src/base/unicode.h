#pragma once
#include <string>
#include <string_view>

// Texts as characters, not bytes. They must be valid UTF-8: see repair_utf8.

[[nodiscard]] std::u32string code_points(std::string_view text);
// 0 for an empty text.
[[nodiscard]] char32_t first_code_point(std::string_view text);
[[nodiscard]] char32_t last_code_point(std::string_view text);
[[nodiscard]] std::string_view without_last_character(std::string_view text);

// The vowel signs of Indian scripts count as letters.
[[nodiscard]] bool is_unicode_letter(char32_t character);
[[nodiscard]] bool is_unicode_digit(char32_t character);
[[nodiscard]] bool is_unicode_space(char32_t character);
[[nodiscard]] std::string_view leading_letters(std::string_view text);

// Compatibility decomposition: "é" becomes "e" and its accent, "…" three full stops.
[[nodiscard]] std::string nfkd(std::string_view text);
