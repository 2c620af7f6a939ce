#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace commentary {

[[nodiscard]] std::string english_ordinal_words(std::uint16_t position);  // "twenty-first"; "P0", "P100"
[[nodiscard]] std::string counted(int count, std::string_view unit);      // "one lap", "12 laps"
[[nodiscard]] std::string place_count_words(std::uint16_t count);         // "one place", "12 places"
[[nodiscard]] std::string gap_seconds_text(std::int32_t ms);              // "1.4"
[[nodiscard]] std::string join_with_and(const std::vector<std::string>& items);  // "A, B and C"

}
