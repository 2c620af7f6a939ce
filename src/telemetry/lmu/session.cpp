/*
 * Turns the game's session fields and the live values into the session context of one frame. Small
 * helpers translate the session number, phase and flag, and blend the weather table into a rain
 * forecast; the other fields are converted one by one. Nothing is kept between calls, so the
 * result depends on the scene and the live values alone. The scene should have been through
 * SessionFollower, which replaces a paused phase by the one before.
 */
#include "telemetry/lmu/session.h"

#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/caution.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry::lmu {
namespace {

constexpr std::int32_t first_practice = 1, first_qualifying = 5, warm_up = 9, last_race = 13;

std::uint8_t session_type_of(std::int32_t session) {
    if (session >= first_race) return session_type::race;
    // Numbers 5 to 8 are qualifying. The warm-up, 9, falls through to practice.
    return session >= first_qualifying && session < warm_up ? session_type::qualifying
                                                            : session_type::practice;
}

// The game numbers the phases before the start as everybody does.
std::uint8_t session_phase_of(std::uint8_t phase) {
    if (phase <= green_flag) return phase;
    switch (phase) {
        case full_course_yellow:
        case session_stopped: return session_phase::running;
        case session_over: return session_phase::over;
        default: return 0;
    }
}

const Forecast* forecast_of(const WeatherTable* weather, std::int32_t session) {
    // The table has columns for practice, qualifying and race only, so the warm-up and numbers
    // outside 1 to 13 have no forecast.
    if (!weather || session < first_practice || session == warm_up || session > last_race) return nullptr;
    return &(*weather)[session >= first_race ? 2 : session >= first_qualifying ? 1 : 0];
}

std::optional<std::int32_t> rain_in(double seconds, const Fields& session, const WeatherTable* weather) {
    constexpr float likely = 50;  // percent
    const double now = session.as_published(scoring::now), end = session[scoring::end];
    const Forecast* forecast = forecast_of(weather, session[scoring::session]);
    // The negated test also refuses a NaN end, so the division below has a positive divisor.
    if (!forecast || !std::isfinite(now) || !(end > 0)) return std::nullopt;

    // Five nodes span four quarters. In a session of 3600 s, 600 s ahead of 750 s is 1350 s, or
    // 1.5 quarters: halfway between nodes 1 and 2. Chances of 40 and 80 percent there blend to 60.
    const double quarters = std::clamp((now + seconds) / end, 0.0, 1.0) * 4;
    const auto passed = static_cast<std::size_t>(quarters);
    // At or past the end, quarters is 4; the next index is held at 4 too, so the last node is
    // blended with itself.
    const auto &before = (*forecast)[passed], &after = (*forecast)[std::min<std::size_t>(passed + 1, 4)];
    if (!before || !after) return std::nullopt;
    const double chance = std::lerp(before->rain_chance, after->rain_chance, quarters - std::floor(quarters));
    if (chance < likely) return 0;
    // The sky is that of the node with the higher chance. It is at least 1, because 0 would say
    // dry although rain is likely.
    return std::max(after->rain_chance > before->rain_chance ? after->sky : before->sky, 1);
}

std::uint8_t flag_of(const Scene& scene) {
    constexpr std::uint8_t green = 0, blue = 6;
    const std::uint8_t flag = scene.standing[scoring::flag];
    if (flag == blue) return flag_status::blue;
    return flag == green ? flag_status::green : flag_status::none;
}

}

SessionContext session_context(const Scene& scene, const LiveValues& live) {
    const Fields& game = scene.session;
    const auto number = [&](Field<double> field) { return only_finite(static_cast<float>(game[field])); };
    const std::int8_t yellow = game[scoring::yellow];
    // Either source is enough: the yellow field may report a caution while the phase does not, and
    // the other way round.
    const bool is_yellow = yellow == 1 || yellow == 2 || scene.phase == full_course_yellow;

    SessionContext session;
    session.session_type = session_type_of(game[scoring::session]);
    session.session_phase = session_phase_of(scene.phase);
    session.session_elapsed_ms = number(scoring::now) * 1000;
    session.clocks_events = true;
    // Without a positive end the remaining time keeps its default. A session that runs over its
    // end shows 0, not a negative time.
    if (const double end = game[scoring::end]; end > 0)
        session.time_remaining_ms =
            only_finite(static_cast<float>(std::max(end - game[scoring::now], 0.0) * 1000));
    session.total_race_laps = race_laps(game[scoring::max_laps]);
    session.safety_car_status = is_yellow ? safety_car::full : safety_car::none;
    session.global_yellow = is_yellow;
    // Goes by the yellow field alone; the phase, which counts for is_yellow, has no say here.
    session.pit_lane = pit_lane_under_caution(yellow);
    session.flag_status = flag_of(scene);

    session.track_temp = whole_degrees(number(scoring::track_temp));
    session.ambient_temp = whole_degrees(number(scoring::ambient_temp));
    session.rain_level = number(scoring::rain);
    session.wetness = number(scoring::wetness);
    session.clouds = number(scoring::clouds);
    session.wind_speed = std::hypot(number(scoring::wind_x), number(scoring::wind_z));
    // With x as the first argument the angle is measured from the z axis, in radians: 0 along +z,
    // a quarter turn along +x.
    session.wind_direction = std::atan2(number(scoring::wind_x), number(scoring::wind_z));
    session.rain_in_10min = rain_in(600, game, live.weather.get());
    session.rain_in_30min = rain_in(1800, game, live.weather.get());
    session.fixed_setup = live.fixed_setup;
    // The energy is that of the player's car, so it must not appear beside a car that is only
    // watched.
    if (scene.has_player) {
        session.ve_fraction = live.energy;
        session.ve_per_lap = live.energy_per_lap;
    }
    return session;
}

}
