#include "telemetry/iracing/session.h"

#include "base/numbers.h"
#include "base/text.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry::iracing {
namespace {

enum State : std::int32_t {
    not_started,
    getting_in,
    warming_up,
    on_parade_lap,
    racing,
    chequered,
    cooling_down
};
enum SessionFlag : std::int32_t {  // a flag is waved first, then shown
    yellow = 0x8 | 0x100,
    blue = 0x20,
    caution = 0x4000 | 0x8000
};

bool is_practice(const SessionEntry* entry) {
    if (!entry || !entry->type) return false;
    return std::ranges::any_of(std::array{"Practice", "Warmup", "Testing"}, [&](const char* word) {
        return entry->type->find(word) != std::string::npos;
    });
}

std::uint8_t type_of(const SessionEntry* entry) {
    if (is_practice(entry)) return session_type::practice;
    const bool timed = entry && entry->type && entry->type->find("Qualify") != std::string::npos;
    return timed ? session_type::qualifying : session_type::race;
}

void fill_state(SessionContext& session, std::int32_t state, const SessionEntry* entry) {
    switch (state) {
        case getting_in: session.session_phase = 0; break;
        case warming_up:
            session.session_type = session_type::practice;
            session.session_phase = session_phase::pre_session;
            break;
        case on_parade_lap: session.session_phase = session_phase::formation_lap; break;
        case racing:
            session.session_type = type_of(entry);
            session.session_phase = session_phase::running;
            break;
        case chequered:
        case cooling_down:
            session.session_type = type_of(entry);  // most of the field still races
            session.session_phase = session_phase::over;
            break;
        default: break;
    }
}

void fill_weather(SessionContext& session, const Row& row) {
    constexpr float least_when_declared_wet = 0.4F, clearest = 0, overcast = 3;
    float amount = row.real("Precipitation");
    if (amount > 1) amount /= 100;  // percent
    float rain = std::clamp(2 * amount, 0.0F, 1.0F);
    if (row.flag("WeatherDeclaredWet")) rain = std::max(rain, least_when_declared_wet);
    session.rain_level = rain;
    session.rain_intensity = rain >= 0.8F ? 3 : rain >= 0.5F ? 2 : rain >= 0.2F ? 1 : 0;

    const std::int32_t grade = row.whole("TrackWetness");  // from 1, dry, to 7
    session.wetness = session.rain_intensity > 0 ? rain : 0;
    if (grade >= 1 && grade <= 7)
        session.wetness = std::max(static_cast<float>(grade - 1) / 6, *session.wetness);
    session.clouds = std::clamp(static_cast<float>(row.whole("Skies")), clearest, overcast) / overcast;
    session.track_temp = whole_degrees(row.real("TrackTemp"));
    session.ambient_temp = whole_degrees(row.real("AirTemp"));
    session.wind_speed = row.real("WindVel");
    session.wind_direction = row.real("WindDir");
}

void fill_flags(SessionContext& session, const Row& row) {
    const std::int32_t flags = row.whole("SessionFlags");
    const bool is_yellow = (flags & (yellow | caution)) != 0;
    const bool is_full_course = (flags & caution) != 0;  // a plain yellow is local
    session.global_yellow = is_full_course;
    session.safety_car_status = is_full_course ? safety_car::full : safety_car::none;
    if (is_full_course) session.pit_lane = row.flag("PitsOpen") ? PitLaneRule::Open : PitLaneRule::Closed;
    session.flag_status = (flags & blue) != 0 ? flag_status::blue
                          : is_yellow         ? flag_status::yellow
                                              : flag_status::green;
}

}

bool is_race(const SessionEntry* entry) {
    return !is_practice(entry) && entry && entry->type && entry->type->find("Race") != std::string::npos;
}

SessionContext session_context(const Row& row, const SessionEntry* entry) {
    constexpr float unlimited = 86'400;  // s
    SessionContext session;
    fill_state(session, row.whole("SessionState"), entry);
    fill_weather(session, row);
    fill_flags(session, row);
    const auto time_left = static_cast<float>(row.wide_real("SessionTimeRemain"));
    if (time_left > 0 && time_left < unlimited) session.time_remaining_ms = time_left * 1000;
    if (entry && entry->laps)
        if (const auto laps = number_from<std::int64_t>(trim(*entry->laps)))
            session.total_race_laps = race_laps(*laps);
    return session;
}

GameSessionStatus game_session_status(const Row& row) {
    const std::int32_t state = row.whole("SessionState");
    if (state >= warming_up && state <= chequered) return GameSessionStatus::Active;
    return state == getting_in || state == cooling_down ? GameSessionStatus::MenuOrInactive
                                                        : GameSessionStatus::Unknown;
}

}
