#pragma once
#include "driving/analyses/rivals/recent_laps.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

struct Rivals;

// At the end of a lap, by the pace of the cars around: who will be there soon, and who can be caught. Once,
// the driver hears how their pace goes.
struct RacePace {
    static bool matters(const Tick& tick) { return tick.race; }
    void judge(const Tick& tick, Lines& lines, Analyses& all);

private:
    struct Chase;
    using Line = std::optional<coaching::CoachingMessage>;
    [[nodiscard]] static std::optional<Chase> chase(const std::optional<Neighbour>& car,
                                                    std::optional<float> own, const Tick& tick,
                                                    const Rivals& rivals);
    [[nodiscard]] static Line threat(const Tick& tick, const Rivals& rivals, std::optional<float> own);
    [[nodiscard]] Line attack(const Tick& tick, const Rivals& rivals) const;
    [[nodiscard]] Line trend(const Tick& tick) const;

    RecentLaps own_;
    bool has_spoken_ = false;
    Cooldown rest_{60};
};

}
