#include "telemetry/started_game.h"

#include <algorithm>
#include <utility>

namespace telemetry {

std::optional<names::GameKind> StartedGame::step(const Games& running, names::GameKind chosen) {
    const auto among = [](const Games& games, names::GameKind game) {
        return std::ranges::find(games, game) != games.end();
    };
    if (std::exchange(chosen_, chosen).value_or(chosen) != chosen) passed_over_ = running;
    std::erase_if(passed_over_, [&](names::GameKind game) { return !among(running, game); });
    if (among(running, chosen)) return std::nullopt;
    const auto started =
        std::ranges::find_if(running, [&](names::GameKind game) { return !among(passed_over_, game); });
    if (started == running.end()) return std::nullopt;
    return chosen_ = *started;
}

}
