/*
 * Puts a corner's label into English by exchanging its last word, with a table that is drawn once
 * from the text catalogues of all languages.
 */
#include "names/corner_words.h"

#include "base/text.h"
#include "base/texts.h"

namespace names {

const std::map<std::string, std::string, std::less<>>& english_corner_words() {
    static const auto found = [] {
        std::map<std::string, std::string, std::less<>> words;
        const TextCatalogs catalogs = built_in_texts();
        const auto& english = catalogs.at(std::string(Texts::english));
        const auto word = [](const std::string& wording) { return replace_all(wording, " {n}", ""); };
        // emplace keeps the first entry: where two languages share a word, the earlier catalogue
        // decides. The strings are copied, since catalogs ends with the lambda.
        for (const auto& [language, texts] : catalogs)
            for (const auto& [key, wordings] : texts)
                if (key == "corner.turn_n" || key.starts_with("corner.part."))
                    words.emplace(word(wordings.front()), word(english.at(key).front()));
        return words;
    }();
    return found;
}

std::string corner_in_english(std::string_view label) {
    if (const auto comma = label.find(", "); comma != label.npos) label.remove_prefix(comma + 2);
    // In "Fagnes rechts 1" end is 13 and start 7, which leaves "rechts". Where a search finds
    // nothing, npos + 1 wraps round to 0.
    const std::size_t end = label.find_last_not_of(" )0123456789") + 1;
    const std::size_t start = label.substr(0, end).find_last_of(" (") + 1;
    const auto word = english_corner_words().find(label.substr(start, end - start));
    std::string text(label);
    if (word != english_corner_words().end()) text.replace(start, end - start, word->second);
    return text;
}

}
