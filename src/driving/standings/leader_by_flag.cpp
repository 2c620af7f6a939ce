#include "driving/standings/leader_by_flag.h"

#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>

namespace driving {

std::optional<PlaceInRace> LeaderByFlag::step(const telemetry::TelemetryData& frame, float pace) {
    constexpr double just_behind = 0.02, about_there = 0.9, quickest = 0.7;  // laps; of the driver's pace
    const telemetry::SessionContext& session = frame.session;
    if (!session.is_race() || !(session.total_race_laps > 0) || !frame.opponents.opponents.empty()
        || frame.before_race_start()) {
        *this = {};
        return std::nullopt;
    }
    follow_clock(frame);
    if (!driven_s_ || !(pace > 0)) return std::nullopt;
    // At the line its number turns a moment after the place on the lap.
    own_laps_ = std::max(own_laps_, frame.lap_number - 1 + double{lap_fraction(frame, pace)});

    const bool is_flagged = session.flag_status == telemetry::flag_status::blue;
    const double laps_ahead = flags_ > 0 ? *driven_s_ / lap_s_ - own_laps_ : is_flagged;
    // Other flags are for those behind him. Without one he has lost time, and is still behind the driver.
    if (laps_ahead >= flags_ + (is_flagged ? about_there : 1)) {
        const double lap_s = *driven_s_ / (own_laps_ + flags_ + 1 - just_behind);
        if (lap_s < quickest * pace) return std::nullopt;
        lap_s_ = lap_s;
        flags_ += is_flagged;
    }
    if (flags_ == 0) return std::nullopt;
    const double laps = *driven_s_ / lap_s_;
    return PlaceInRace{.lap_number = static_cast<std::int32_t>(laps) + 1,
                       .driven = static_cast<float>(laps - std::floor(laps)),
                       .lap_time = std::min(static_cast<float>(lap_s_) / pace, 1.0F),
                       .is_reckoned = true};
}

// It stands while the game is paused.
void LeaderByFlag::follow_clock(const telemetry::TelemetryData& frame) {
    const std::int32_t clock_ms = std::max(frame.current_lap_time_ms, 0);
    const std::int32_t passed_ms = clock_ms < clock_ms_ ? clock_ms : clock_ms - clock_ms_;
    if (driven_s_)
        *driven_s_ += passed_ms / 1000.0;
    else if (frame.lap_number <= 1)
        driven_s_ = clock_ms / 1000.0;
    clock_ms_ = clock_ms;
}

}
