#include "driving/analyses/strategy/mandatory_stop.h"

#include "driving/laps/laps_to_go.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/race_clock.h"

#include <algorithm>
#include <cmath>

namespace driving {
namespace {

struct Window {
    float start, end;  // s of the race
    bool is_whole_race;
};

std::optional<Window> window_of(const telemetry::SessionContext& session, float now) {
    const auto start = session.pit_window_start_seconds, end = session.pit_window_end_seconds;
    if (start && end && *start >= 0 && *start < *end)
        return Window{static_cast<float>(*start), static_cast<float>(*end), false};
    const float left = session.time_remaining_ms.value_or(0) / 1000;
    return left > 0 && std::isfinite(left) ? std::optional(Window{0, now + left, true}) : std::nullopt;
}

MandatoryStop::Stage stage_of(int chances, bool is_whole_race) {
    using enum MandatoryStop::Stage;
    if (chances <= 1) return last_lap;
    if (is_whole_race) return chances <= 5 ? closing : none;
    return chances <= 3 ? closing : open;
}

}

std::optional<MandatoryStop> mandatory_stop(const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    const bool is_owed =
        session.missing_mandatory_pits_count().value_or(0) > 0 && !session.mandatory_pit_done.value_or(false);
    if (!is_owed || !tick.pace || session.session_phase != telemetry::session_phase::running)
        return std::nullopt;
    const float now = telemetry::seconds_since_green(session, tick.green_at_ms).value_or(0);
    const auto window = window_of(session, now);
    if (!window || now < window->start) return std::nullopt;

    const float to_pits = (1 - lap_fraction(tick.frame, tick.pace)) * *tick.pace;  // s
    const float spare = window->end - now - to_pits;
    if (!(spare > 0)) return std::nullopt;  // too late
    const int chances = static_cast<int>(std::min(spare / *tick.pace, 1000.0F)) + 1;
    return MandatoryStop{stage_of(chances, window->is_whole_race), chances, window->start, window->end, now};
}

}
