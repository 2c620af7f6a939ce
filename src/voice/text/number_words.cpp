#include "voice/text/number_words.h"

#include "base/text.h"
#include "base/unicode.h"
#include "voice/text/spoken_words.h"

#include <cstdlib>

namespace voice {

namespace {

using Number = std::uint64_t;
using Words = const SpokenWords&;
using Grammar = std::string (*)(Number, Words);

const std::string& tens_word(Number n, Words w) { return w.tens.at(n / 10 - 2); }

// The head, and what remains of the number behind it.
std::string with_rest(const std::string& head, const std::string& joint, Number rest, Grammar words,
                      Words w) {
    return rest == 0 ? head : head + joint + words(rest, w);
}

std::string with_ending(std::string word, std::string_view from, std::string_view to) {
    if (word.ends_with(from)) word.replace(word.size() - from.size(), from.size(), to);
    return word;
}

std::string english(Number n, Words w) {
    if (n < w.small.size()) return w.small[n];
    if (n < 100) return with_rest(tens_word(n, w), " ", n % 10, english, w);
    if (n < 1000) return with_rest(english(n / 100, w) + " hundred", " ", n % 100, english, w);
    return with_rest(english(n / 1000, w) + " thousand", " ", n % 1000, english, w);
}

std::string german(Number n, Words w) {
    if (n < w.small.size()) return w.small[n];
    if (n < 100 && n % 10 == 0) return tens_word(n, w);
    if (n < 100) return (n % 10 == 1 ? "ein" : w.small[n % 10]) + "und" + tens_word(n, w);
    if (n < 1000) return with_rest((n < 200 ? "" : german(n / 100, w)) + "hundert", "", n % 100, german, w);
    const std::string head = (n < 2000 ? "" : german(n / 1000, w)) + "tausend";
    return with_rest(head, n % 1000 / 100 == 1 ? "ein" : "", n % 1000, german, w);
}

std::string french(Number n, Words w) {
    if (n < w.small.size()) return w.small[n];
    if (n < 20) return "dix-" + french(n - 10, w);
    if (n < 70) return with_rest(tens_word(n, w), n % 10 == 1 ? " et " : "-", n % 10, french, w);
    if (n < 80) return with_rest("soixante", n == 71 ? " et " : "-", n - 60, french, w);
    if (n < 100) return n == 80 ? "quatre-vingts" : "quatre-vingt-" + french(n - 80, w);
    if (n < 200) return with_rest("cent", " ", n % 100, french, w);
    if (n < 1000)
        return with_rest(french(n / 100, w) + (n % 100 == 0 ? " cents" : " cent"), " ", n % 100, french, w);
    const std::string count = n < 2000 ? "" : with_ending(french(n / 1000, w), "vingts", "vingt") + " ";
    return with_rest(count + "mille", " ", n % 1000, french, w);
}

std::string italian(Number n, Words w) {
    const Grammar tail = [](Number rest, Words words) { return rest == 3 ? "tré" : italian(rest, words); };
    if (n < w.small.size()) return w.small[n];
    if (n < 100) {
        std::string head = tens_word(n, w);
        if (n % 10 == 1 || n % 10 == 8) head.pop_back();
        return with_rest(head, "", n % 10, tail, w);
    }
    if (n < 1000) return with_rest((n < 200 ? "" : italian(n / 100, w)) + "cento", "", n % 100, tail, w);
    const std::string head = n < 2000 ? "mille" : with_ending(italian(n / 1000, w), "tré", "tre") + "mila";
    return with_rest(head, "", n % 1000, tail, w);
}

std::string spanish(Number n, Words w) {
    if (n < w.small.size()) return w.small[n];
    if (n < 100) return with_rest(tens_word(n, w), " y ", n % 10, spanish, w);
    if (n == 100) return "cien";
    if (n < 1000) return with_rest(w.hundreds.at(n / 100 - 1), " ", n % 100, spanish, w);
    const std::string count = replace_all(with_ending(spanish(n / 1000, w), "uno", "ún"), " y ún", " y un");
    return with_rest(n < 2000 ? "mil" : count + " mil", " ", n % 1000, spanish, w);
}

std::string portuguese(Number n, Words w) {
    if (n < w.small.size()) return w.small[n];
    if (n < 100) return with_rest(tens_word(n, w), " e ", n % 10, portuguese, w);
    if (n == 100) return "cem";
    if (n < 1000) return with_rest(w.hundreds.at(n / 100 - 1), " e ", n % 100, portuguese, w);
    const Number rest = n % 1000;
    return with_rest(n < 2000 ? "mil" : portuguese(n / 1000, w) + " mil",
                     rest < 100 || rest % 100 == 0 ? " e " : " ", rest, portuguese, w);
}

std::string hindi(Number n, Words w) {
    if (n < w.small.size()) return w.small[n];
    if (n < 1000) return with_rest(hindi(n / 100, w) + " सौ", " ", n % 100, hindi, w);
    return with_rest(hindi(n / 1000, w) + " हज़ार", " ", n % 1000, hindi, w);
}

constexpr std::pair<std::string_view, Grammar> grammars[] = {
    {"de", german}, {"es", spanish}, {"fr", french}, {"hi", hindi}, {"it", italian}, {"pt", portuguese}};

// Every script has its digits in a row, from zero up.
std::size_t digit_value(char32_t digit) {
    std::size_t before = 0;
    while (is_unicode_digit(--digit)) ++before;
    return before % 10;
}

}

std::string english_number_words(std::int32_t number) {
    return (number < 0 ? "minus " : "") + number_words(static_cast<Number>(std::llabs(number)), "en");
}

std::string number_words(std::uint64_t number, std::string_view language) {
    Grammar grammar = english;
    for (const auto& [code, own] : grammars)
        if (code == language) grammar = own;
    if (number > (grammar == english ? 9'999 : largest_number_in_words))
        return spell_digits(std::to_string(number), language);
    return grammar(number, spoken_words(language));
}

std::string spell_digits(std::string_view text, std::string_view language) {
    const SpokenWords& words = spoken_words(language);
    std::string spelled;
    for (const char32_t character : code_points(text))
        if (is_unicode_digit(character))
            spelled += (spelled.empty() ? "" : " ") + words.small.at(digit_value(character));
    return spelled;
}

}
