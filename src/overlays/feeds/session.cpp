#include "overlays/feeds/session.h"

#include "base/numbers.h"
#include "telemetry/race_clock.h"

#include <algorithm>

namespace overlays {
namespace {

std::optional<std::int32_t> total_laps(const telemetry::SessionContext& session) {
    return session.total_race_laps > 0 ? session.total_race_laps : std::nullopt;
}

// The way to the start is not part of a race.
std::optional<float> elapsed_ms(const Moment& now) {
    const auto seconds = telemetry::seconds_since_green(now.frame.session, now.green_at_ms);
    return seconds ? std::optional(*seconds * 1000) : std::nullopt;
}

}

std::optional<WeatherData> weather(const Moment& now) {
    const telemetry::SessionContext& s = now.frame.session;
    if (!s.ambient_temp && !s.track_temp && !s.rain_level && !s.rain_intensity) return std::nullopt;
    const names::GameCapabilities& can = names::game(now.tick.game).can;
    if (!can.weather && !can.pit_weather) return std::nullopt;
    return WeatherData{s.ambient_temp,  s.track_temp,    s.rain_level,     s.wetness,
                       s.clouds,        s.wind_speed,    s.wind_direction, s.rain_intensity,
                       s.rain_in_10min, s.rain_in_30min, s.track_grip};
}

std::optional<EnduranceTimerData> endurance_timer(const Moment& now) {
    const telemetry::SessionContext& session = now.frame.session;
    if (!names::game(now.tick.game).can.endurance_timer
        || !(session.time_remaining_ms || total_laps(session)))
        return std::nullopt;
    const auto text = [](std::optional<float> ms) {
        return format_hms(saturated<std::int32_t>(ms.value_or(0)));
    };
    return EnduranceTimerData{text(elapsed_ms(now)), text(session.time_remaining_ms), now.frame.lap_number,
                              total_laps(session)};
}

std::optional<RaceProgressData> race_progress(const Moment& now) {
    const telemetry::SessionContext& session = now.frame.session;
    const Car* leader = now.field.at(1);
    RaceProgressData progress{elapsed_ms(now),
                              session.time_remaining_ms,
                              leader ? leader->lap_number : now.frame.lap_number,
                              total_laps(session),
                              {}};
    if (progress.total_laps)
        progress.fraction =
            (static_cast<float>(progress.leader_lap) - 1 + (leader ? leader->lap_distance : 0))
            / static_cast<float>(*progress.total_laps);
    else if (!progress.remaining_ms)
        return std::nullopt;
    else if (progress.elapsed_ms > 0.0F)
        progress.fraction =
            *progress.elapsed_ms / (*progress.elapsed_ms + std::max(*progress.remaining_ms, 0.0F));
    if (progress.fraction) progress.fraction = std::clamp(*progress.fraction, 0.0F, 1.0F);
    return progress;
}

std::optional<FlagStatusData> flag_status(const Moment& now) {
    const telemetry::SessionContext& session = now.frame.session;
    if (!session.flag_status && !session.safety_car_status && !session.global_yellow) return std::nullopt;
    return FlagStatusData{session.flag_status, session.safety_car_status, session.global_yellow};
}

}
