#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Whole numbers as words. Large ones are spelled digit by digit: in English from 10,000, else from 100,000.
namespace voice {

constexpr std::uint64_t largest_number_in_words = 99'999;

[[nodiscard]] std::string english_number_words(std::int32_t number);
[[nodiscard]] std::string number_words(std::uint64_t number, std::string_view language);
// "05": "zero five". What is no digit is skipped.
[[nodiscard]] std::string spell_digits(std::string_view text, std::string_view language);

}
