#include "telemetry/shared/lap_watch.h"

#include <utility>

namespace telemetry {

// A flashback over the line, or the restart of a time trial.
bool LapWatch::is_taken_back(const Moment& now) const {
    constexpr std::int32_t just_begun = 1'000;
    if (now.lap != before_->lap) return now.lap < before_->lap;
    const std::int32_t lap_time = now.lap_time_ms.value_or(0);
    return lap_time < just_begun && lap_time < before_->lap_time_ms.value_or(0)
           && now.last_lap_ms == before_->last_lap_ms;
}

void LapWatch::follow(const Moment& now) {
    if (before_ && before_->session != now.session) before_.reset();
    signs_.session = now.session;
    // Who goes back to his garage takes nothing back.
    if (before_ && !now.in_pits && is_taken_back(now)) ++signs_.laps_taken_back;
    if (!now.lap_time_ms) {
        const bool has_ended_lap = before_ && before_->lap_time_ms && now.lap > before_->lap;
        comes_to_line_ = comes_to_line_ || !has_ended_lap;
    } else if (std::exchange(comes_to_line_, false) && !now.is_race) {  // its first lap begins at the green
        ++signs_.laps_from_line;
    }
    before_ = now;
}

}
