#include "voice/text/other_languages.h"

#include "base/numbers.h"
#include "base/text.h"
#include "base/unicode.h"
#include "voice/text/number_words.h"
#include "voice/text/ranges_and_clock.h"
#include "voice/text/spoken_words.h"

#include <fmt/format.h>

#include <algorithm>

namespace voice {

namespace {

using Match = const Pattern::Match&;
using std::string, std::string_view;

// The first two passes leave the digits; the last one speaks them, knowing the noun behind each.
string expand_times(string_view text, string_view language) {
    static const Pattern lap_time(R"(\b(\d+):(\d{2})(?:\.(\d)\d*)?\b)"),
        seconds(R"(\b(\d+)\.(\d)(\d?)\d*s\b)");
    const SpokenWords& w = spoken_words(language);
    const string timed = lap_time.replace(text, [&](Match m) {
        if (m[3].empty() && is_clock_time_context(m, language)) return string(m[0]);
        const auto minutes = number_from<std::uint32_t>(m[1]).value_or(0);
        const string whole = fmt::format("{} {} {}", minutes, w.unit("min", minutes == 1),
                                         m[2].substr(m[2].starts_with('0') ? 1 : 0));
        return m[3].empty() ? whole : fmt::format("{} {} {}", whole, w.decimal, m[3]);
    });
    // In tenths, as the lines that name the same gap; only what is less than one keeps its hundredths.
    return seconds.replace(timed, [&](Match m) {
        const auto hundredths = number_from<std::uint64_t>(fmt::format("{}{}{:0<1}", m[1], m[2], m[3]));
        if (!hundredths || (*hundredths < 10 && *hundredths > 0))
            return fmt::format("{} {} {} {} {}", m[1], w.decimal, m[2], m[3], w.unit("s", false));
        const std::uint64_t tenths = (*hundredths + 5) / 10;
        return fmt::format("{} {} {} {}", tenths / 10, w.decimal, tenths % 10, w.unit("s", false));
    });
}

string expand_units(string_view text, string_view language) {
    static const Pattern unit(R"((\d+(?:\.\d+)?) ?(km/h|mph|ms|s|m|%))"), psi(R"(\bPSI\b)");
    const string expanded = unit.replace(text, [&](Match m) {
        const char32_t next = first_code_point(m.after);
        if (is_unicode_letter(next) || is_unicode_digit(next) || is_unicode_letter(last_code_point(m.before)))
            return string(m[0]);
        return fmt::format("{} {}", m[1], spoken_words(language).unit(m[2], m[1] == "1"));
    });
    return language == "pt" ? psi.replace(expanded, "pê ésse í") : expanded;
}

// ----- Numerals agree with their noun

bool has(const std::vector<string>& nouns, const string& noun) {
    return std::ranges::find(nouns, noun) != nouns.end();
}

// Not a decimal or the end of one, nor part of a label, and a word may follow.
bool may_count_a_noun(Match number, const SpokenWords& w) {
    const string_view before = number.before.substr(0, number.before.find_last_not_of(' ') + 1);
    return before.substr(before.rfind(' ') + 1) != w.decimal && !is_unicode_digit(last_code_point(before))
           && !is_unicode_letter(last_code_point(number.before)) && number.after.starts_with(' ');
}

string noun_behind(Match number) { return lower(leading_letters(number.after.substr(1))); }

string italian_one(Match number, const SpokenWords& w) {
    if (!may_count_a_noun(number, w)) return "uno";
    const bool range =
        number.after.starts_with(" a ") && is_unicode_digit(first_code_point(number.after.substr(3)));
    const string noun = noun_behind(number);
    if (range || noun.empty() || noun == w.decimal) return "uno";
    if (has(w.feminine, noun)) return "una";
    return has(w.masculine, noun) ? "un" : "uno";
}

// Of "1 bis 2 Runden"
std::optional<string> noun_behind_range(Match number, const SpokenWords& w) {
    const std::vector<string_view> next = words(number.after);
    if (next.size() < 3 || next[0] != w.range || !number_from<double>(replace_all(next[1], ",", ".")))
        return std::nullopt;
    string_view noun = next[2];
    while (!noun.empty() && !is_unicode_letter(last_code_point(noun))) noun = without_last_character(noun);
    return lower(noun);
}

// "Voltas restantes: 2." The first noun of the sentence is what is counted.
bool counts_feminine_before_colon(Match number, const SpokenWords& w) {
    const string_view before = trim(number.before), after = trim(number.after);
    if (!before.ends_with(':') || is_unicode_letter(first_code_point(after))) return false;
    for (const string_view word : words(before.substr(before.find_last_of(".!?") + 1))) {
        const string noun = lower(leading_letters(word));
        if (has(w.feminine, noun)) return true;
        if (has(w.masculine, noun)) return false;
    }
    return false;
}

// Spanish, French and Portuguese
string in_gender(const string& numeral, string_view language, bool feminine) {
    static const Pattern hundreds(R"(entos\b)"), um(R"(\bum\b)"), dois(R"(\bdois\b)"), un(R"(\bun\z)"),
        uno(R"(\buno\z)"), veintiuno(R"(\bveintiuno\z)");
    if (language == "es") {
        const string one = uno.replace(veintiuno.replace(numeral, feminine ? "veintiuna" : "veintiún"),
                                       feminine ? "una" : "un");
        return feminine ? hundreds.replace(one, "entas") : one;
    }
    if (!feminine) return numeral;
    if (language == "fr") return un.replace(numeral, "une");
    return dois.replace(um.replace(hundreds.replace(numeral, "entas"), "uma"), "duas");
}

string agreeing_numeral(Match number, std::uint64_t value, string_view language) {
    const SpokenWords& w = spoken_words(language);
    const string plain = number_words(value, language);
    if (language == "it") return number[1] == "1" ? italian_one(number, w) : plain;
    if (value > largest_number_in_words) return plain;
    if (language != "de" && counts_feminine_before_colon(number, w)) return in_gender(plain, language, true);
    if (!may_count_a_noun(number, w)) return plain;

    const std::optional<string> of_range = value == 1 ? noun_behind_range(number, w) : std::nullopt;
    const string noun = of_range.value_or(noun_behind(number));
    const bool feminine = has(w.feminine, noun);
    if (!feminine && !has(w.masculine, noun)) return plain;
    if (language == "de") return value != 1 ? plain : feminine && !of_range ? "eine" : "ein";
    return of_range && !feminine ? plain : in_gender(plain, language, feminine);
}

// "0.13 secondes" is "zéro virgule treize secondes". Germans and Indians say each digit, and all do so of
// "0.07" and of thousandths.
string spoken_decimals(Match number, string_view language) {
    const string_view digits = number[2];
    if (language == "de" || language == "hi" || digits.size() != 2 || digits.starts_with('0'))
        return spell_digits(digits, language);
    const string plain = number_words(number_from<std::uint64_t>(digits).value_or(0), language);
    if (language == "it" || !number.after.starts_with(' ')) return plain;
    const SpokenWords& w = spoken_words(language);
    const string noun = noun_behind(number);
    return has(w.feminine, noun) || has(w.masculine, noun) ? in_gender(plain, language, has(w.feminine, noun))
                                                           : plain;
}

string unsigned_number(Match number, string_view language) {
    const auto value = number_from<std::uint64_t>(number[1]);
    if (number[2].empty() && value) return agreeing_numeral(number, *value, language);
    const string whole = value ? number_words(*value, language) : spell_digits(number[1], language);
    if (number[2].empty()) return whole;
    return fmt::format("{} {} {}", whole, spoken_words(language).decimal, spoken_decimals(number, language));
}

string speak_number_token(Match number, string_view language) {
    const char32_t before = last_code_point(number.before), after = first_code_point(number.after);
    const bool clock_time =
        (before == ':' && is_unicode_digit(last_code_point(without_last_character(number.before))))
        || (after == ':' && is_unicode_digit(first_code_point(number.after.substr(1))));
    if (clock_time) return string(number[0]);

    const string spoken = unsigned_number(number, language) + (is_unicode_letter(after) ? " " : "");
    if (!number[0].starts_with('-')) return (is_unicode_letter(before) ? " " : "") + spoken;
    const bool minus = number.before.empty() || is_unicode_space(before) || before == '(' || before == ':';
    return (minus ? spoken_words(language).minus + " " : "-") + spoken;
}

}

string normalize_other_language(string_view text, string_view language) {
    static const Pattern number(R"(-?(\d+)(?:[.,](\d+))?)");
    return number.replace(expand_units(expand_times(expand_ranges(text, language), language), language),
                          [&](Match m) { return speak_number_token(m, language); });
}

}
