#pragma once
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>
#include <string>

namespace driving {

// Follows the laps of one car on one track, for an analysis that learns on one lap what it tells on the next.
// What was learned outlives the session.
struct LapsHere {
    enum class Event : std::uint8_t {
        none,
        lap_done,
        taken_back
    };  // taken back: by the game, to an earlier lap

    [[nodiscard]] bool is_elsewhere(const Tick& tick) const;
    Event step(const Tick& tick);
    void new_session();

    // The car is so close before this place that the driver should be warned. Places lie in metres along the
    // lap.
    [[nodiscard]] bool is_close_before(float place, const Tick& tick) const;

    float length = 0;  // m, of a whole lap; 0: none was driven yet

private:
    std::string track_, car_;
    std::optional<std::int32_t> lap_, highest_;
    float furthest_ = 0;  // m, on this lap
};

}
