#pragma once
#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// White space of every kind that Unicode knows
[[nodiscard]] std::string_view trim(std::string_view text);
[[nodiscard]] std::vector<std::string_view> words(std::string_view text);

[[nodiscard]] std::vector<std::string_view> split(std::string_view text, char at);
[[nodiscard]] std::string replace_all(std::string_view text, std::string_view from, std::string_view to);

[[nodiscard]] std::string lower_ascii(std::string_view text);
[[nodiscard]] bool equal_ignoring_ascii_case(std::string_view a, std::string_view b);
[[nodiscard]] std::string lower(std::string_view text);  // every letter of Unicode
[[nodiscard]] bool starts_with_capital(std::string_view text);
[[nodiscard]] std::string capitalised(std::string_view text);  // its first letter; the rest stays

// Characters, not bytes: none is ever cut in two.
[[nodiscard]] std::size_t character_count(std::string_view text);
[[nodiscard]] std::string_view first_characters(std::string_view text, std::size_t most);

[[nodiscard]] bool is_utf8(std::string_view text);
// Every byte that is no UTF-8 becomes U+FFFD, so that JSON and TOML can carry the text.
[[nodiscard]] std::string repair_utf8(std::string_view text);
// Line breaks and their like become spaces: one message stays one line.
[[nodiscard]] std::string without_control_characters(std::string_view text);
