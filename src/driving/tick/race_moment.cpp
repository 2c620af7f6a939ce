#include "driving/tick/race_moment.h"

#include "telemetry/frame/session_codes.h"

#include <cstdint>

namespace driving {

bool may_fight(const Tick& tick) {
    return is_field_strung_out(tick) && may_overtake(tick) && !tick.in_pits && tick.frame.speed > 5
           && !tick.has_finished() && !nears_last_lap_or_flag(tick) && !tick.frame.owes_penalty();
}

// Through the first corners everybody wins and loses some.
bool is_place_worth_a_word(const Tick& tick) {
    constexpr std::int32_t first_corners_ms = 40'000;
    const bool are_first_corners_behind =
        tick.frame.lap_number > 1
        || (is_race_under_way(tick) && tick.frame.current_lap_time_ms >= first_corners_ms);
    return tick.race && !tick.in_pits && are_first_corners_behind && !tick.has_finished();
}

bool is_race_under_way(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    return tick.race && !frame.before_race_start() && !frame.in_start_procedure()
           && frame.session.session_phase != telemetry::session_phase::pre_session
           && tick.phase != telemetry::LapPhase::PostSession;
}

bool is_field_strung_out(const Tick& tick) {
    constexpr std::int32_t side_by_side_ms = 15'000;
    return is_race_under_way(tick) && !is_behind_safety_car(tick)
           && (tick.frame.lap_number > 1 || tick.frame.current_lap_time_ms >= side_by_side_ms);
}

bool is_behind_safety_car(const Tick& tick) { return tick.frame.session.is_neutralized(); }

bool may_overtake(const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    return !session.is_neutralized() && session.flag_status != telemetry::flag_status::yellow;
}

bool is_last_lap(const Tick& tick) {
    if (tick.frame.session.flag_status == telemetry::flag_status::chequered) return true;
    return tick.laps_to_go ? *tick.laps_to_go <= 1 : tick.frame.is_finished();
}

bool is_as_good_as_home(const Tick& tick) { return tick.laps_to_go && *tick.laps_to_go < 0.04F; }

bool nears_last_lap_or_flag(const Tick& tick) {
    return is_as_good_as_home(tick) || (tick.laps_to_go > 1.0F && tick.laps_to_go < 1.04F);
}

}
