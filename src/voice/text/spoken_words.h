#pragma once
#include "base/record/describe.h"

#include <array>
#include <string_view>

namespace voice {

// What a language needs to speak figures: assets/voices/spoken_words.json
struct SpokenWords {
    std::vector<std::string> small;     // from 0 up, as far as each number has a word of its own
    std::vector<std::string> tens;      // from 20 up
    std::vector<std::string> hundreds;  // from 100 up, where they are not regular
    std::string range, decimal, minus;
    std::map<std::string, std::string> car_number;  // of "#7", by the word before it where they contract
    std::vector<std::string> before_clock_time, after_clock_time;  // "at" 9:15
    std::map<std::string, std::array<std::string, 2>> units;       // by symbol: of one, of several
    std::vector<std::string> feminine, masculine;                  // nouns that a numeral agrees with

    [[nodiscard]] const std::string& unit(std::string_view symbol, bool one) const {
        return units.at(std::string(symbol))[one ? 0 : 1];
    }
};
constexpr auto description(Of<SpokenWords>) {
    using W = SpokenWords;
    return record("SpokenWords", field<&W::small>(required), field<&W::tens>(), field<&W::hundreds>(),
                  field<&W::range>(required), field<&W::decimal>(), field<&W::minus>(),
                  field<&W::car_number>(required), field<&W::before_clock_time>(),
                  field<&W::after_clock_time>(), field<&W::units>(), field<&W::feminine>(),
                  field<&W::masculine>());
}

// "de", "es", "fr", "hi", "it" and "pt" stand for themselves; every other code is spoken as "en".
[[nodiscard]] std::string_view normalizer_language(std::string_view code);
[[nodiscard]] const SpokenWords& spoken_words(std::string_view language);

}
