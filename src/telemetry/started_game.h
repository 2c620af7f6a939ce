#pragma once
#include "base/clock.h"
#include "names/games.h"

#include <functional>
#include <optional>
#include <vector>

namespace telemetry {

// Which game to change to when the driver has started another one than he chose. Once for each start: who
// then chooses by hand keeps that. The chosen one may still be open, in its menus or hung at its end. Then
// the other one has to be started after it, and never takes the place of a car that moves. Of several that
// are left open he may go back to any: it is the one that is driven.
class StartedGame {
public:
    using Games = std::vector<names::GameKind>;

    struct Look {
        Games open;  // on this computer
        names::GameKind chosen;
        bool is_heard = false;   // the chosen one
        bool is_driven = false;  // and its car moves
        // Whether the car of another one moves. To find out takes a while.
        std::function<bool(names::GameKind)> is_other_driven = [](auto) { return false; };
    };

    std::optional<names::GameKind> step(const Look& look, Instant now);

private:
    struct Open {
        names::GameKind game;
        std::optional<Instant> since;  // its start. None: it was there first, or this was followed
        bool is_passed_over = false;   // by hand
    };

    [[nodiscard]] const Open* find(names::GameKind game) const;
    void note_open(const Games& games, Instant now);
    [[nodiscard]] bool is_wanted(const Open& open, Instant now) const;
    [[nodiscard]] bool may_look_at_others(Instant now);

    std::vector<Open> open_;
    std::optional<names::GameKind> chosen_;
    bool is_elsewhere_ = false;  // the chosen one, as on a console: nobody sees whether it still runs
    std::optional<Instant> rests_since_;  // or was looked for another one since
};

}
