#include "setups/step/session_watch.h"

#include "setups/conditions.h"
#include "telemetry/frame/session_codes.h"

#include <fmt/core.h>

#include <cmath>
#include <utility>

namespace setups {

namespace phase = telemetry::session_phase;

bool temperatures_ready(const telemetry::SessionContext& session, names::GameKind game) {
    return !names::game(game).can.weather || (session.ambient_temp > 0 && session.track_temp > 0);
}

std::string SessionWatch::sign_of_a_restart(const telemetry::TelemetryData& frame, bool is_ready) const {
    const auto& session = frame.session;
    if (session.session_type && type_ && (type_ != session.session_type || frame.lap_number < lap_))
        return fmt::format(
            "Session reloaded (type {} -> {}, lap {} -> {}), resetting setup export session tracking", *type_,
            *session.session_type, lap_, frame.lap_number);
    if (was_left_)
        return "Previous session was left (ACC status OFF), resetting setup export session tracking";
    if (is_ready && session.session_phase && phase_ <= phase::running && session.session_phase < phase_)
        return fmt::format("Phase drop detected ({}->{}), treating as new session", *phase_,
                           *session.session_phase);
    // At the end of a race some games count down anew, for the cars that are still out.
    const float jump =
        time_left_ms_ && session.time_remaining_ms ? *session.time_remaining_ms - *time_left_ms_ : 0;
    if (jump > 60'000 && std::isfinite(jump) && !session.session_ending)
        return fmt::format(
            "Time remaining jump detected ({:.0f}ms -> {:.0f}ms, +{:.0f}ms), treating as new session",
            *time_left_ms_, *session.time_remaining_ms, jump);
    return {};
}

SessionWatch::News SessionWatch::step(const telemetry::TelemetryData& frame, names::GameKind game) {
    const auto& session = frame.session;
    const bool is_ready = temperatures_ready(session, game), wet = setup_conditions_wet(frame);
    News news{.weather_turned = std::exchange(wet_, wet) != wet, .why = sign_of_a_restart(frame, is_ready)};
    was_left_ = false;
    lap_ = frame.lap_number;
    if (session.session_type) type_ = session.session_type;
    if (is_ready || !news.why.empty()) phase_ = session.session_phase;
    if (session.time_remaining_ms && std::isfinite(*session.time_remaining_ms))
        time_left_ms_ = session.time_remaining_ms;

    const bool is_live = session.session_phase >= phase::starting && session.session_phase <= phase::running;
    if (!is_live || !news.why.empty()) key_.reset();
    const auto key = is_live && session.session_type
                         ? std::optional(Key{session.session_type, session.session_index})
                         : std::nullopt;
    news.new_session = std::exchange(key_, key) != key;
    return news;
}

}
