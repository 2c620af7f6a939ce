#pragma once
#include <map>
#include <string>
#include <string_view>

namespace names {

// A corner's label has words of the language in which it was said: "Kurve 9", "Fagnes rechts 1". These are
// all of them, with the English ones.
[[nodiscard]] const std::map<std::string, std::string, std::less<>>& english_corner_words();
// "Turn 9", "Fagnes Right 1". The number in front of a name goes: "Kurve 10, Pouhon" is Pouhon.
[[nodiscard]] std::string corner_in_english(std::string_view label);

}
