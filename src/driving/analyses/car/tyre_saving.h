#pragma once
#include "driving/readings/tyre_wear.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// How hard the tyres may be used, lap after lap of a race.
struct TyreSaving {
    void judge(const Tick& tick, Lines& lines);

private:
    enum class Use : std::uint8_t { push, normal, save, critical };
    [[nodiscard]] Use advice(std::optional<float> laps_to_go) const;
    [[nodiscard]] coaching::CoachingMessage line_on(Use use, const Tick& tick) const;
    void judge_rate(const Tick& tick, Lines& lines);

    TyreWear tyres_;
    std::optional<Use> told_;
    Cooldown use_line_{60}, rate_line_{90};
};

}
