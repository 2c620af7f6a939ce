#include "voice/text/sentences.h"

#include "base/pattern.h"
#include "base/text.h"

#include <algorithm>

namespace voice {

namespace {

constexpr std::string_view abbreviations[] = {"Dr.", "Mr.",   "Mrs.", "Ms.",   "Prof.", "Sr.",  "Jr.",
                                              "St.", "Ave.",  "Rd.",  "Blvd.", "Dept.", "Inc.", "Ltd.",
                                              "Co.", "Corp.", "etc.", "vs.",   "i.e.",  "e.g.", "Ph.D."};

// Trimmed, none empty. `cuts` is asked with the text since the last cut.
template <class Cuts>
std::vector<std::string_view> pieces_of(std::string_view text, const Pattern& end, Cuts cuts) {
    std::vector<std::string_view> pieces;
    std::size_t start = 0;
    for (const Pattern::Match& match : end.matches(text)) {
        if (!cuts(match.before.substr(start), match)) continue;
        const std::size_t next = text.size() - match.after.size();
        pieces.push_back(trim(text.substr(start, next - start)));
        start = next;
    }
    pieces.push_back(trim(text.substr(start)));
    std::erase(pieces, "");
    return pieces;
}

bool ends_sentence(std::string_view before, const Pattern::Match& mark) {
    const std::string candidate = std::string(trim(before)).append(mark[1]);
    return std::ranges::none_of(abbreviations,
                                [&](std::string_view word) { return candidate.ends_with(word); });
}

void pack_sentences(std::string_view paragraph, std::size_t budget, std::vector<std::string>& chunks) {
    static const Pattern end_mark(R"(([.!?।])\s+)");
    const std::size_t first = chunks.size();
    for (const std::string_view sentence : pieces_of(paragraph, end_mark, ends_sentence)) {
        if (chunks.size() == first || chunks.back().size() + sentence.size() + 1 > budget)
            chunks.emplace_back(sentence);
        else
            chunks.back().append(" ").append(sentence);
    }
}

}

std::vector<std::string> split_into_chunks(std::string_view text, std::size_t budget) {
    static const Pattern blank_line(R"(\n\s*\n)");
    std::vector<std::string> chunks;
    for (const std::string_view paragraph : pieces_of(text, blank_line, [](auto&&...) { return true; })) {
        if (paragraph.size() <= budget)
            chunks.emplace_back(paragraph);
        else
            pack_sentences(paragraph, budget, chunks);
    }
    if (chunks.empty()) chunks.emplace_back();
    return chunks;
}

std::vector<std::string> split_into_sentences(std::string_view text) { return split_into_chunks(text, 1); }

}
