#pragma once
#include <cstdint>
#include <optional>
#include <utility>

namespace telemetry {

// The lap of a car for comparing places on the road: it turns together with the place on the lap. The lap
// counter of a game may not. Its line may lie elsewhere, its news may come later, and at the start of a race
// the first crossing ends no lap: the cars that have not come to the line yet are on lap 0 here.
class LapOnRoad {
public:
    // `fraction`: of the lap
    std::int32_t step(std::int32_t laps_done, float fraction, bool before_green) {
        const Seen now{laps_done, fraction}, before = std::exchange(seen_, now).value_or(now);
        const bool is_in_second_half = fraction > 0.5F;
        if (laps_done > before.laps_done) --ahead_;
        if (before.fraction > 0.9F && fraction < 0.1F) ++ahead_;
        // The two never stay apart for half a lap: one of them was missed, or the car was put elsewhere.
        if (before_green) ahead_ = is_in_second_half ? -1 : 0;
        if (ahead_ < 0 && !is_in_second_half) ahead_ = 0;
        if (ahead_ > 0 && is_in_second_half) ahead_ = 0;
        return laps_done + 1 + ahead_;
    }

private:
    struct Seen {
        std::int32_t laps_done;
        float fraction;
    };
    std::optional<Seen> seen_;
    std::int32_t ahead_ = 0;  // of the counter, laps
};

}
