#pragma once
#include "broadcast/commentary/lines/phrase.h"
#include "broadcast/commentary/lines/pools.h"

#include <deque>
#include <optional>
#include <random>

namespace commentary {

// Every line of the phrase, filled in: what the picker chooses from. The tails take turns.
[[nodiscard]] std::vector<std::string> all_lines(const Pools& pools, const Phrase& phrase);

// Chooses lines by chance, and none until most others of its kind have had their turn. Equal seeds give equal
// choices.
class LinePicker {
public:
    LinePicker(const Pools& pools, std::uint64_t seed) : pools_(&pools), chance_(seed) {}

    [[nodiscard]] std::optional<Line> pick_fresh_line(const Phrase& phrase);

private:
    const Pools* pools_;
    std::mt19937_64 chance_;
    std::map<std::string_view, std::deque<std::size_t>> recent_;  // by key
};

}
