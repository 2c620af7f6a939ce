/*
 * Turns race numbers and lists into the English a commentator says. Small values come out as words
 * and larger ones as digits, and each function builds its string from its arguments alone, with no
 * shared state.
 */
#include "broadcast/commentary/lines/english.h"

#include <fmt/ranges.h>

#include <array>
#include <span>
#include <utility>

namespace commentary {

// Below 20 the word comes from a table; above, 21 takes "twenty" from index 21 / 10 - 2 = 0 and
// joins "first".
std::string english_ordinal_words(std::uint16_t position) {
    constexpr std::array<std::string_view, 20> small{
        "",           "first",     "second",    "third",       "fourth",     "fifth",     "sixth",
        "seventh",    "eighth",    "ninth",     "tenth",       "eleventh",   "twelfth",   "thirteenth",
        "fourteenth", "fifteenth", "sixteenth", "seventeenth", "eighteenth", "nineteenth"};
    constexpr std::array<std::string_view, 8> tens{"twenty", "thirty",  "forty",  "fifty",
                                                   "sixty",  "seventy", "eighty", "ninety"};
    if (position == 0 || position >= 100) return fmt::format("P{}", position);
    if (position < small.size()) return std::string(small[position]);
    const std::string_view ten = tens.at(position / 10U - 2);
    // Round tens drop their last two letters: "thirty" gives "thir" and so "thirtieth".
    if (position % 10 == 0) return fmt::format("{}tieth", ten.substr(0, ten.size() - 2));
    return fmt::format("{}-{}", ten, small.at(position % 10U));
}

std::string counted(int count, std::string_view unit) {
    constexpr std::array<std::string_view, 11> small{"zero", "one",   "two",   "three", "four", "five",
                                                     "six",  "seven", "eight", "nine",  "ten"};
    // Only 1 is singular, so 0 gives "zero places".
    const std::string_view ending = count == 1 ? "" : "s";
    if (std::cmp_less(count, small.size()))
        return fmt::format("{} {}{}", small.at(static_cast<std::size_t>(count)), unit, ending);
    return fmt::format("{} {}{}", count, unit, ending);
}

std::string place_count_words(std::uint16_t count) { return counted(count, "place"); }

// Dividing by 1000.0 keeps the fraction: 1449 gives "1.4".
std::string gap_seconds_text(std::int32_t ms) { return fmt::format("{:.1f}", ms / 1000.0); }

std::string join_with_and(const std::vector<std::string>& items) {
    // Must come first: on an empty list size() - 1 below would wrap around.
    if (items.size() < 2) return items.empty() ? "" : items.front();
    return fmt::format("{} and {}", fmt::join(std::span(items).first(items.size() - 1), ", "), items.back());
}

}
