#pragma once
#include <array>
#include <span>
#include <string>
#include <string_view>

namespace names {

// Accented letters that count as a plain one. All of them lie in Latin-1.
struct LetterGroup {
    std::string_view accented;
    char plain;
};

// `text` is in lower case already.
[[nodiscard]] std::string fold_letters(std::string_view text, std::span<const LetterGroup> groups);

// Of track names. Stored keys depend on what is missing here: "österreichring" keeps its ö.
inline constexpr std::array<LetterGroup, 7> track_letters{
    {{"üúùû", 'u'}, {"óòôõ", 'o'}, {"éèê", 'e'}, {"áàâã", 'a'}, {"íìî", 'i'}, {"ç", 'c'}, {"ñ", 'n'}}};

// Of car names
inline constexpr std::array<LetterGroup, 7> car_letters{
    {{"àáâãä", 'a'}, {"ç", 'c'}, {"èéêë", 'e'}, {"ìíîï", 'i'}, {"ñ", 'n'}, {"òóôõö", 'o'}, {"ùúûü", 'u'}}};

// Lower-case letters and digits, joined by "_": "mercedes_amg_gt3".
[[nodiscard]] std::string normalize_car_key(std::string_view name);

}
