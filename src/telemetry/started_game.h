#pragma once
#include "names/games.h"

#include <optional>
#include <vector>

namespace telemetry {

// Which game to change to when the driver has started another one than he chose. Once for each start: who
// then chooses by hand keeps that.
class StartedGame {
public:
    using Games = std::vector<names::GameKind>;

    std::optional<names::GameKind> step(const Games& running, names::GameKind chosen);

private:
    std::optional<names::GameKind> chosen_;
    Games passed_over_;  // by hand
};

}
