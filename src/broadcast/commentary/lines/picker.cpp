#include "broadcast/commentary/lines/picker.h"

#include "base/placeholders.h"

#include <algorithm>

namespace commentary {
namespace {

std::size_t count_lines(const Pools& pools, const Phrase& phrase) {
    std::size_t count = 0;
    for (const std::string_view pool : phrase.pools) count += pools.lines(pool).size();
    return count;
}

std::string line_at(const Pools& pools, const Phrase& phrase, std::size_t index) {
    std::string line;
    std::size_t rest = index;
    for (const std::string_view pool : phrase.pools) {
        const auto& lines = pools.lines(pool);
        if (rest < lines.size()) {
            line = lines[rest];
            break;
        }
        rest -= lines.size();
    }
    if (const auto& second = pools.lines(phrase.second); !second.empty())
        line += " " + second[index % second.size()];
    line = fill_placeholders(line, phrase.values);
    const bool bare = phrase.tail.empty() || (phrase.tail_on_every_other_line && index % 2 == 0);
    return bare ? line : line + " " + phrase.tail;
}

}

std::vector<std::string> all_lines(const Pools& pools, const Phrase& phrase) {
    std::vector<std::string> lines;
    for (std::size_t i = 0; i < count_lines(pools, phrase); ++i) lines.push_back(line_at(pools, phrase, i));
    return lines;
}

std::optional<std::string> LinePicker::pick_fresh_line(const Phrase& phrase) {
    const std::size_t count = count_lines(*pools_, phrase);
    if (count == 0) return {};
    auto& recent = recent_[phrase.key];
    while (recent.size() > std::min<std::size_t>(count - 1, 4)) recent.pop_front();

    std::vector<std::size_t> fresh;
    for (std::size_t i = 0; i < count; ++i)
        if (std::ranges::find(recent, i) == recent.end()) fresh.push_back(i);
    const std::size_t chosen =
        fresh[std::uniform_int_distribution<std::size_t>(0, fresh.size() - 1)(chance_)];
    recent.push_back(chosen);
    return line_at(*pools_, phrase, chosen);
}

}
