/*
 * Turns the session's clock, lap counts, weather and flags into data for one tick, keeping nothing
 * between calls. The number of laps still to begin is the smaller of what the lap count and the
 * clock allow, and race_progress takes it over into its own figures. The clock's part reads
 * field.last_lap, so LapsAfterZero::step must have gone over the field before. An empty answer
 * means unknown or nothing to show, and differs from 0.
 */
#include "overlays/feeds/session.h"

#include "base/numbers.h"
#include "telemetry/race_clock.h"

#include <algorithm>

namespace overlays {
namespace {

// An empty optional compares as less than 0, so missing, 0 and negative counts all come out empty,
// and race_progress can divide by the rest.
std::optional<std::int32_t> total_laps(const telemetry::SessionContext& session) {
    return session.total_race_laps > 0 ? session.total_race_laps : std::nullopt;
}

// The way to the start is not part of a race.
std::optional<float> elapsed_ms(const Moment& now) {
    const auto seconds = telemetry::seconds_since_green(now.frame.session, now.green_at_ms);
    return seconds ? std::optional(*seconds * 1000) : std::nullopt;
}

// By the clock: the race ends on the lap on which it runs out.
std::optional<std::int32_t> laps_to_begin_by_time(const Car& leader, std::optional<std::int32_t> last_lap,
                                                  const telemetry::SessionContext& session) {
    if (!session.time_remaining_ms) return std::nullopt;
    const float left = *session.time_remaining_ms;
    if (left <= 0 && session.laps_after_zero == 0) return 0;
    // With a last lap of 21 and the leader on 20, one is still to begin. Without a last lap, as
    // when the clock was never seen above 0, the number stays unknown.
    if (left <= 0) return last_lap ? std::optional(std::max(*last_lap - leader.lap_number, 0)) : std::nullopt;
    const auto last = plausible(leader.last_lap_time_ms), best = plausible(leader.best_lap_time_ms);
    if (!last && !best) return std::nullopt;
    // The shorter lap gives the higher number of laps, and INT32_MAX lets a missing time lose.
    const auto lap = static_cast<float>(std::min(last.value_or(INT32_MAX), best.value_or(INT32_MAX)));
    // He must not be told that it is the last one when he may just get round once more.
    const float after_this_one = 1.02F * left + 1000 - (1 - leader.lap_distance) * lap;
    // With 200,000 ms left, a lap of 90,000 and half of it driven, 160,000 remain after this lap,
    // which makes 1 + 1 = 2. A negative rest needs its own case: the cast cuts towards 0, so
    // -13,400 would count as one lap.
    return session.laps_after_zero
           + (after_this_one < 0 ? 0 : 1 + static_cast<std::int32_t>(after_this_one / lap));
}

}

std::optional<std::int32_t> laps_to_begin(const Field& field, const telemetry::SessionContext& session) {
    const Car* leader = field.at(1);
    namespace phases = telemetry::session_phase;
    const bool is_to_begin = session.session_phase.value_or(phases::running) < phases::running;
    if (!session.is_race() || is_to_begin || !leader || leader->has_finished == true) return std::nullopt;
    if (session.session_phase >= phases::over) return 0;  // some games tell no time any more
    const auto by_time = laps_to_begin_by_time(*leader, field.last_lap, session);
    const auto all = total_laps(session);
    if (!all) return by_time;
    // On lap 28 of 30 two are left, but a clock that allows one wins. An unknown clock becomes
    // INT32_MAX and leaves the lap count to decide.
    return std::min(std::max(*all - leader->lap_number, 0), by_time.value_or(INT32_MAX));
}

std::optional<WeatherData> weather(const Moment& now) {
    const telemetry::SessionContext& s = now.frame.session;
    // ACC leaves a rain of 0 behind when it closes.
    if (!s.ambient_temp && !s.track_temp && !s.rain_level && s.rain_intensity.value_or(0) == 0)
        return std::nullopt;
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
    // A missing time comes out as 0, as the remaining one does in a race by laps alone.
    const auto text = [](std::optional<float> ms) {
        return format_hms(saturated<std::int32_t>(ms.value_or(0)));
    };
    return EnduranceTimerData{text(elapsed_ms(now)), text(session.time_remaining_ms), now.frame.lap_number,
                              total_laps(session)};
}

std::optional<RaceProgressData> race_progress(const Moment& now) {
    const telemetry::SessionContext& session = now.frame.session;
    const Car* leader = now.field.at(1);
    // The winner may be disqualified while the second still drives, and who starts the program behind the
    // flag has seen nobody finish.
    const bool is_over =
        (session.is_race() && session.session_phase > telemetry::session_phase::over)
        || std::ranges::any_of(now.field.cars, [](const Car& car) { return car.has_finished == true; });
    RaceProgressData progress{elapsed_ms(now),
                              session.time_remaining_ms,
                              leader ? leader->lap_number : now.frame.lap_number,
                              total_laps(session),
                              {},
                              laps_to_begin(now.field, session),
                              is_over,
                              now.tick.events.session};
    // Laps come before time: on lap 6 of 10 at half distance it is 5.5 / 10 = 0.55. By time, 10
    // minutes driven and 30 left make 0.25; asking for elapsed above 0 also keeps out 0 / 0.
    if (progress.total_laps)
        progress.fraction =
            (static_cast<float>(progress.leader_lap) - 1 + (leader ? leader->lap_distance : 0))
            / static_cast<float>(*progress.total_laps);
    else if (!progress.remaining_ms && !progress.laps_to_begin && !progress.is_over)
        return std::nullopt;
    else if (progress.elapsed_ms > 0.0F)
        progress.fraction =
            *progress.elapsed_ms / (*progress.elapsed_ms + std::max(progress.remaining_ms.value_or(0), 0.0F));
    if (progress.fraction) progress.fraction = std::clamp(*progress.fraction, 0.0F, 1.0F);
    return progress;
}

std::optional<FlagStatusData> flag_status(const Moment& now) {
    const telemetry::SessionContext& session = now.frame.session;
    // One of the three is enough; the others go along as they are.
    if (!session.flag_status && !session.safety_car_status && !session.global_yellow) return std::nullopt;
    return FlagStatusData{session.flag_status, session.safety_car_status, session.global_yellow};
}

}
