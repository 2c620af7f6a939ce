#include "setups/step/session_watch.h"

#include "setups/conditions.h"
#include "telemetry/frame/session_codes.h"

#include <utility>

namespace setups {

namespace phase = telemetry::session_phase;

bool temperatures_ready(const telemetry::SessionContext& session, names::GameKind game) {
    return !names::game(game).can.weather || (session.ambient_temp > 0 && session.track_temp > 0);
}

SessionWatch::News SessionWatch::step(const telemetry::TelemetryData& frame, std::uint32_t session) {
    const bool wet = setup_conditions_wet(frame);
    News news{.weather_turned = std::exchange(wet_, wet) != wet};
    const auto current = frame.session.session_phase;
    const bool is_live =
        current >= phase::starting && current <= phase::running && frame.session.session_type;
    const Key key{session, frame.session.session_type};
    news.new_session = is_live && std::exchange(prepared_for_, key) != key;
    return news;
}

}
