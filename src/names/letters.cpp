#include "names/letters.h"

#include <algorithm>

std::string fold_letters(std::string_view text, std::span<const LetterGroup> groups) {
    constexpr char latin_1_lead = '\xC3';
    std::string folded;
    folded.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto letter = text.substr(i, text[i] == latin_1_lead ? 2 : 1);
        const auto group = std::ranges::find_if(
            groups, [&](const LetterGroup& g) { return g.accented.find(letter) != std::string_view::npos; });
        if (letter.size() == 2 && group != groups.end()) {
            folded.push_back(group->plain);
            ++i;
        } else {
            folded.push_back(text[i]);
        }
    }
    return folded;
}
