#include "voice/text/ranges_and_clock.h"

#include "base/numbers.h"
#include "base/text.h"
#include "base/unicode.h"
#include "voice/text/spoken_words.h"

#include <fmt/core.h>

#include <algorithm>

namespace voice {

std::string expand_ranges(std::string_view text, std::string_view language) {
    static const Pattern range(R"((\d+(?:\.\d+)?)-(\d+(?:\.\d+)?))");
    const auto joins = [](char32_t c) { return c == '-' || c == '.' || c == ':'; };
    return range.replace(text, [&](const Pattern::Match& m) {
        if (joins(last_code_point(m.before)) || joins(first_code_point(m.after))) return std::string(m[0]);
        return fmt::format("{} {} {}", m[1], spoken_words(language).range, m[2]);
    });
}

std::string expand_car_numbers(std::string_view text, std::string_view language) {
    static const Pattern sign(R"((?:(?<!\S)(\S+) )?#(?=\d))");
    const auto& said = spoken_words(language).car_number;
    return sign.replace(text, [&](const Pattern::Match& m) {
        const auto contracted = said.find(std::string(m[1]));
        if (contracted != said.end()) return contracted->second + " ";
        return fmt::format("{} {} ", m[1], said.at(""));
    });
}

bool is_clock_time_context(const Pattern::Match& time, std::string_view language) {
    if (number_from<std::uint32_t>(time[1]) >= 10U) return true;
    const SpokenWords& words = spoken_words(language);
    const std::string before = lower(trim(time.before));
    const auto follows = [&](const std::string& word) { return trim(time.after).starts_with(word); };
    const auto precedes = [&](const std::string& word) {
        if (!before.ends_with(word)) return false;
        const char32_t c = last_code_point(std::string_view(before).substr(0, before.size() - word.size()));
        return !is_unicode_letter(c) && !is_unicode_digit(c);
    };
    return std::ranges::any_of(words.after_clock_time, follows)
           || std::ranges::any_of(words.before_clock_time, precedes);
}

}
