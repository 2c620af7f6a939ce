#include "driving/laps/laps_to_go.h"

#include <algorithm>
#include <cmath>

namespace driving {

float lap_fraction(const telemetry::TelemetryData& frame, std::optional<float> pace) {
    const float seconds = static_cast<float>(std::max(frame.current_lap_time_ms, 0)) / 1000;
    if (const auto place = frame.normalized_position; place >= 0.0F && place <= 1.0F) {
        // On some tracks it turns up to two seconds after the lap has begun.
        const bool has_just_begun = seconds > 0 && seconds < 3;
        return has_just_begun && *place > 0.9F ? 0 : *place;
    }
    return pace ? std::min(seconds / *pace, 1.0F) : 0;
}

std::optional<float> RaceEnd::laps_to_go(const telemetry::TelemetryData& frame, std::optional<float> pace,
                                         const std::optional<PlaceInRace>& leader) {
    const telemetry::SessionContext& session = frame.session;
    if (!session.counts_laps()) return std::nullopt;
    if (frame.finish_status != 0 || frame.signs.has_finished.value_or(false)) return 0;
    const PlaceInRace own{frame.opponents.player_lap.value_or(frame.lap_number), lap_fraction(frame, pace)},
        first = leader.value_or(own);
    if (session.total_race_laps > 0 && own.lap_number > *session.total_race_laps) return 0;
    if (leader) {
        const float behind =
            static_cast<float>(first.lap_number - own.lap_number) + first.driven - own.driven;
        laps_down_ = std::max(static_cast<std::int32_t>(behind), 0);
    }

    const float seconds = session.time_remaining_ms.value_or(NAN) / 1000;
    if (seconds > 0 && pace)
        last_lap_ = first.lap_number + session.laps_after_zero - 1
                    + static_cast<std::int32_t>(std::ceil(first.driven + seconds / *pace));
    else if (!(seconds <= 0))
        last_lap_.reset();
    else if (!last_lap_)
        last_lap_ = first.lap_number + session.laps_after_zero;
    else if (!leader && own.lap_number > *last_lap_)
        last_lap_ = own.lap_number;  // nobody has finished yet, so the leader was behind him on the road

    std::optional<std::int32_t> laps = session.laps_remaining(own.lap_number - 1);
    if (last_lap_) {
        const std::int32_t by_time = *last_lap_ - own.lap_number + 1;
        laps = std::min(laps.value_or(by_time), by_time);
    }
    if (!laps) return std::nullopt;
    return std::max(static_cast<float>(*laps - laps_down_) - own.driven, 0.0F);
}

}
