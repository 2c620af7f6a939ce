#pragma once
#include "base/clock.h"
#include "names/games.h"

#include <cstdint>
#include <optional>

namespace loop {

// When to look for a game that is not there: every two seconds at first, and less often the longer it is
// away.
class Reconnection {
public:
    struct Attempt {
        std::uint32_t number;
        std::int64_t away_s;
        bool announced;  // the log hears of the first five, then of every tenth
    };

    // Called on every tick without a reader. `attempt` is due, or not yet.
    std::optional<Attempt> step(names::GameKind game, bool spectator, Instant now);
    [[nodiscard]] bool is_disconnected() const { return since_.has_value(); }
    void disconnected(Instant now) { since_ = now; }
    void connected() { since_.reset(); }

    void failed(const Attempt& attempt, const std::string& error);
    void succeeded(const Attempt& attempt, std::string_view game_name);

private:
    std::optional<Instant> since_;
    std::uint32_t wait_ticks_ = 0, failures_ = 0;
};

}
