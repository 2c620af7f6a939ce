/*
 * Builds spoken lines from a phrase and, for the picker, chooses one that was not used lately. The
 * pools of a phrase count as one long list, so a single index names a line, and the same index
 * decides its second line and whether it gets tails. Placeholders are filled last, over the joined
 * text. The picker remembers indices by phrase key, while listing all lines leaves no trace.
 */
#include "broadcast/commentary/lines/picker.h"

#include "base/placeholders.h"
#include "base/text.h"

#include <algorithm>
#include <array>
#include <functional>

namespace commentary {
namespace {

std::size_t count_lines(const Pools& pools, const Phrase& phrase) {
    std::size_t count = 0;
    for (const std::string_view pool : phrase.pools) count += pools.lines(pool).size();
    return count;
}

// Any sentence of the line may begin with a number word, as in "{position} for {driver}", or with "car
// nineteen". A driver writes himself as he likes.
std::string filled(std::string_view line, const NamedValues& values) {
    constexpr std::array number_words{"{position}", "{to}", "{from}", "{in}", "{places}"};
    std::string text;
    while (!line.empty()) {
        // The cut is made in the unfilled line, so a full stop inside a driver's name starts no
        // new sentence. The punctuation and spaces after it stay with the sentence.
        const std::size_t end = std::min(line.find_first_of(".!?"), line.size());
        const std::string_view sentence = line.substr(0, line.find_first_not_of(".!? ", end));
        std::string words = fill_placeholders(sentence, values);
        // "car " is looked for in the filled text, since it comes in with a driver's label; number
        // words are looked for as placeholders, since their values vary. Other small beginnings
        // stay small.
        const bool begins_small =
            words.starts_with("car ") || std::ranges::any_of(number_words, [&](const char* word) {
                return sentence.starts_with(word);
            });
        text += begins_small ? capitalised(words) : words;
        line.remove_prefix(sentence.size());
    }
    return text;
}

// `tail` chooses one of that many sentences.
Line line_at(const Pools& pools, const Phrase& phrase, std::size_t index,
             const std::function<std::size_t(std::size_t)>& tail) {
    Line line;
    const auto follow_with = [&](const Line& more) {
        line.text += " " + more.text;
        // One part that is no opinion makes the whole line none.
        line.is_opinion &= more.is_opinion;
    };
    // With pools of 3 and 4 lines, index 5 leaves rest 2, the third line of the second pool.
    std::size_t rest = index;
    for (const std::string_view pool : phrase.pools) {
        const auto& lines = pools.lines(pool);
        if (rest < lines.size()) {
            line = lines[rest];
            break;
        }
        rest -= lines.size();
    }
    // Uses the index over all pools, not rest, and wraps around when the second pool is shorter.
    if (const auto& second = pools.lines(phrase.second); !second.empty())
        follow_with(second[index % second.size()]);
    if (!phrase.tails_on_every_other_line || index % 2 == 0)
        for (const std::string_view pool : phrase.tails)
            if (const auto& lines = pools.lines(pool); !lines.empty()) follow_with(lines[tail(lines.size())]);
    line.text = filled(line.text, phrase.values);
    return line;
}

}

std::vector<std::string> all_lines(const Pools& pools, const Phrase& phrase) {
    std::vector<std::string> lines;
    // Halving i lets tails take turns even when only even lines have them: i = 0, 2, 4 gives 0, 1,
    // 2, where plain i % 2 would stay at 0.
    for (std::size_t i = 0; i < count_lines(pools, phrase); ++i)
        lines.push_back(line_at(pools, phrase, i, [&](std::size_t count) { return i / 2 % count; }).text);
    return lines;
}

std::optional<Line> LinePicker::pick_fresh_line(const Phrase& phrase) {
    const std::size_t count = count_lines(*pools_, phrase);
    if (count == 0) return {};
    // The map keeps the key as a view, so its text must outlive the picker. The oldest choices are
    // dropped down to three quarters of the count: of 8 lines at most 6 are barred, and a single
    // line is never barred, so fresh cannot be empty.
    auto& recent = recent_[phrase.key];
    while (recent.size() > count * 3 / 4) recent.pop_front();

    std::vector<std::size_t> fresh;
    for (std::size_t i = 0; i < count; ++i)
        if (std::ranges::find(recent, i) == recent.end()) fresh.push_back(i);
    const auto any_of = [&](std::size_t among) {
        return std::uniform_int_distribution<std::size_t>(0, among - 1)(chance_);
    };
    const std::size_t chosen = fresh[any_of(fresh.size())];
    recent.push_back(chosen);
    return line_at(*pools_, phrase, chosen, any_of);
}

}
