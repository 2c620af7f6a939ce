/*
 * Makes plain keys of names: fold_letters exchanges accented letters, and normalize_car_key
 * reduces the rest to letters, digits and "_".
 */
#include "names/letters.h"

#include "base/text.h"

#include <algorithm>

namespace names {

std::string fold_letters(std::string_view text, std::span<const LetterGroup> groups) {
    constexpr char latin_1_lead = '\xC3';
    std::string folded;
    folded.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto letter = text.substr(i, text[i] == latin_1_lead ? 2 : 1);
        const auto group = std::ranges::find_if(
            groups, [&](const LetterGroup& g) { return g.accented.find(letter) != std::string_view::npos; });
        // The size matters: a lead byte cut off at the end of the text would also be found in a
        // group, as each accented letter there begins with it.
        if (letter.size() == 2 && group != groups.end()) {
            folded.push_back(group->plain);
            ++i;
        } else {
            folded.push_back(text[i]);
        }
    }
    return folded;
}

std::string normalize_car_key(std::string_view name) {
    std::string key;
    for (const char c : fold_letters(lower(name), car_letters)) {
        // A run of other characters gives one "_", and none at the start: "Mercedes-AMG (GT3)"
        // becomes "mercedes_amg_gt3".
        if ((c >= '0' && c <= '9') || (c >= 'a' && c <= 'z'))
            key.push_back(c);
        else if (!key.empty() && key.back() != '_')
            key.push_back('_');
    }
    if (key.ends_with('_')) key.pop_back();
    return key;
}

}
