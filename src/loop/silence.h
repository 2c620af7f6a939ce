#pragma once
#include "base/clock.h"
#include "base/slow_read.h"
#include "names/games.h"

#include <functional>
#include <optional>

namespace loop {

// A game that is silent may only be paused: its session goes on, for as long as the game runs. A block of
// memory outlives its game, so the running programs are looked at, every few seconds and on a thread of their
// own.
class Silence {
public:
    using IsRunning = std::function<bool(names::GameKind)>;  // may take a while

    // `is_anothers`: it runs for another account of this computer alone, and so our driver has left it.
    Silence(
        BlockingPool& pool, IsRunning is_running,
        IsRunning is_anothers = [](names::GameKind) { return false; })
        : pool_(pool), is_running_(std::move(is_running)), is_anothers_(std::move(is_anothers)) {}

    // In every silent tick: whether it is a pause. `says_so`: the game has not said that its session is over.
    [[nodiscard]] bool step(names::GameKind game, bool says_so, Instant now);
    void end();  // a frame has come

private:
    BlockingPool& pool_;
    IsRunning is_running_, is_anothers_;
    struct Seen {
        bool runs, is_anothers;
    };
    SlowRead<Seen> look_{"look for the game"};
    std::optional<Instant> since_, looked_at_;
    // A game on a console, or under a name that nobody knows, is never seen.
    bool was_seen_ = false, is_gone_ = false;
};

}
