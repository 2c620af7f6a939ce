#pragma once
#include <array>
#include <cstddef>

namespace driving {

// How a sector compares with that of the best lap
struct SectorLoss {
    double best_s = 0;  // 0: not known
    double lost_s = 0;
};

// Worn tires or a cold track cost time everywhere, and most of it in the longest sector, which is not to
// blame.
[[nodiscard]] constexpr bool loses_more_than_its_share(const std::array<SectorLoss, 3>& lap,
                                                       std::size_t sector) {
    constexpr double plainly = 1.25;  // times its share
    SectorLoss whole;
    for (const auto& [best_s, lost_s] : lap) {
        if (best_s <= 0) return true;  // nobody can tell
        whole.best_s += best_s;
        whole.lost_s += lost_s;
    }
    return lap[sector].lost_s > plainly * whole.lost_s * lap[sector].best_s / whole.best_s;
}

}
