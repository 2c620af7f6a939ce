#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <deque>
#include <optional>

namespace driving {

// How hard the tyres may be used, lap after lap of a race.
struct TyreSaving {
    void judge(const Tick& tick, Lines& lines);

private:
    enum class Use : std::uint8_t { push, normal, save, critical };
    struct Lap {
        int number;  // on this set
        float wear;  // per cent, on average
    };
    void add_lap(const telemetry::Wheels& wear);
    [[nodiscard]] std::optional<float> wear_per_lap() const;
    [[nodiscard]] std::optional<int> laps_left() const;  // until they are worn to 80 per cent
    [[nodiscard]] bool last_to_the_end(const Tick& tick) const;
    [[nodiscard]] Use advice() const;
    [[nodiscard]] coaching::CoachingMessage line_on(Use use, const Tick& tick) const;
    void judge_rate(const Tick& tick, Lines& lines);

    std::deque<Lap> laps_;  // the last ones
    telemetry::Wheels wear_{};
    std::optional<Use> told_;
    Cooldown use_line_{60}, rate_line_{90};
};

}
