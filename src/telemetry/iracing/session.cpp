/*
 * Translates the game's session variables and the entry from the session text into the program's
 * own session codes: type, phase, flags, weather and time. session_context() gathers them, calling
 * a helper for each group. state_of() comes first, since phase, time left and caution all depend
 * on the state and on the order of its values. Only LastCautionLap remembers anything between
 * frames, so it has to be stepped with each of them.
 */
#include "telemetry/iracing/session.h"

#include "base/numbers.h"
#include "base/text.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry::iracing {
namespace {

// Where a value joins two bits, either one is enough, as it is tested with `!= 0`.
enum SessionFlag : std::int32_t {  // a flag is waved first, then shown
    chequered_flag = 0x1,
    white = 0x2,
    yellow = 0x8 | 0x100,
    blue = 0x20,
    one_lap_to_green = 0x200,
    caution = 0x4000 | 0x8000,
    black = 0x10000 | 0x20000  // a penalty to serve, and a disqualification
};

// The first match wins: 0x4020 holds both caution and blue, and is told as blue. Flags that are
// not in the table count as green.
std::uint8_t flag_of(std::int32_t flags) {
    const std::array<std::pair<std::int32_t, std::uint8_t>, 5> most_urgent_first{
        {{black, flag_status::black},
         {chequered_flag, flag_status::chequered},
         {blue, flag_status::blue},
         {yellow | caution, flag_status::yellow},
         {white, flag_status::white}}};
    for (const auto& [flag, status] : most_urgent_first)
        if ((flags & flag) != 0) return status;
    return flag_status::green;
}

bool is_practice(const SessionEntry* entry) {
    if (!entry || !entry->type) return false;
    return std::ranges::any_of(std::array{"Practice", "Warmup", "Testing"}, [&](const char* word) {
        return entry->type->find(word) != std::string::npos;
    });
}

// A type that names neither practice nor qualifying is told as a race, whereas is_race() wants the
// word "Race" itself.
std::optional<std::uint8_t> type_of(const SessionEntry* entry) {
    if (!entry || !entry->type) return std::nullopt;
    if (is_practice(entry)) return session_type::practice;
    return entry->type->find("Qualify") != std::string::npos ? session_type::qualifying : session_type::race;
}

std::optional<std::uint8_t> phase_of(State state, bool race) {
    switch (state) {
        case State::getting_in:
        case State::warming_up: return race ? session_phase::pre_formation : session_phase::pre_session;
        case State::parade_lap: return session_phase::formation_lap;
        case State::racing: return session_phase::running;
        case State::chequered:
        case State::cooling_down: return session_phase::over;
        case State::none: break;
    }
    return std::nullopt;
}

// The game's clock runs to the start first, and behind the leader's flag until the session closes.
std::optional<float> time_left(const Row& row, State state, bool race) {
    // From a whole day on, the clock is taken as no limit, and there is no time left to tell. The
    // same goes for a time below 0, and for a race before its start.
    constexpr float unlimited = 86'400;  // s
    if (state > State::racing) return 0.0F;
    const auto seconds = static_cast<float>(row.wide_real("SessionTimeRemain"));
    const bool runs = state == State::racing || !race;
    return runs && seconds >= 0 && seconds < unlimited ? std::optional(seconds) : std::nullopt;
}

// Race control may declare a race wet on a track that is hardly damp, and without rain.
void fill_weather(SessionContext& session, const Row& row) {
    constexpr float clearest = 0, overcast = 3;
    float amount = row.real("Precipitation");
    // Both scales end up the same: 40 becomes 0.4, which doubled gives a rain level of 0.8 and
    // intensity 3. From half of the full amount on, the level stays at 1.
    if (amount > 1) amount /= 100;  // percent
    const float rain = std::clamp(2 * amount, 0.0F, 1.0F);
    session.rain_level = rain;
    session.rain_intensity = rain >= 0.8F ? 3 : rain >= 0.5F ? 2 : rain >= 0.2F ? 1 : 0;

    // From 1 for dry; up to 3, "very lightly wet", slicks are faster.
    constexpr std::array<float, 7> wetness{0, 0.1F, 0.25F, 0.5F, 0.67F, 0.83F, 1};
    // For 0 the subtraction wraps round to the largest size_t, which fails the comparison, so an
    // unknown wetness is left unset. A value of 3 gives 0.25; 8 is beyond the table.
    if (const auto step = static_cast<std::size_t>(row.whole("TrackWetness")) - 1; step < wetness.size())
        session.wetness = wetness[step];
    session.clouds = std::clamp(static_cast<float>(row.whole("Skies")), clearest, overcast) / overcast;
    session.track_temp = whole_degrees(row.real("TrackTemp"));
    session.ambient_temp = whole_degrees(row.real("AirTemp"));
    session.wind_speed = row.real("WindVel");
    session.wind_direction = row.real("WindDir");
}

// A plain yellow is local, and on the way to the start everybody drives behind the pace car.
bool is_caution(const Row& row) {
    return (row.whole("SessionFlags") & caution) != 0 && state_of(row) >= State::racing;
}

void fill_flags(SessionContext& session, const Row& row, bool is_last_caution_lap) {
    const bool is_full_course = is_caution(row);
    session.global_yellow = is_full_course;
    session.safety_car_status = is_full_course ? safety_car::full : safety_car::none;
    // On the last lap of a caution an open pit lane is not told as a rule, while a closed one
    // still is.
    const bool is_open = row.flag("PitsOpen");
    if (is_full_course && !(is_open && is_last_caution_lap))  // as in shared/caution.h
        session.pit_lane = is_open ? PitLaneRule::Open : PitLaneRule::Closed;
    // Set apart from global_yellow: a local yellow, or a caution before the start, shows a yellow
    // flag without counting as full course.
    session.flag_status = flag_of(row.whole("SessionFlags"));
}

}

// The practice words go first, so a type that holds one of them and "Race" is no race. Nor is a
// missing entry.
bool is_race(const SessionEntry* entry) {
    return !is_practice(entry) && entry && entry->type && entry->type->find("Race") != std::string::npos;
}

// A number beyond the known states becomes none; cast as it is, it would pass for later than
// racing wherever states are compared.
State state_of(const Row& row) {
    const std::int32_t state = row.whole("SessionState");
    const bool is_known = state > 0 && state <= static_cast<std::int32_t>(State::cooling_down);
    return is_known ? static_cast<State>(state) : State::none;
}

// The sign for one lap to go counts only if it was hidden earlier in the same caution. Hidden,
// then shown gives false, then true; shown from the beginning gives false until it has been hidden
// once. The end of the caution clears the memory.
bool LastCautionLap::step(const Row& row) {
    const bool is_shown = (row.whole("SessionFlags") & one_lap_to_green) != 0;
    was_hidden_ = is_caution(row) && (was_hidden_ || !is_shown);
    return was_hidden_ && is_shown;
}

SessionContext session_context(const Row& row, const SessionEntry* entry, bool is_last_caution_lap) {
    const State state = state_of(row);
    const bool race = is_race(entry);
    SessionContext session;
    session.session_type = type_of(entry);
    session.session_phase = phase_of(state, race);
    session.session_ending = state > State::racing;
    // Multiplied as a double and only then cut to a float, so that less is lost.
    session.session_elapsed_ms = only_finite(static_cast<float>(row.wide_real("SessionTime") * 1000));
    if (const auto left = time_left(row, state, race)) session.time_remaining_ms = *left * 1000;
    fill_weather(session, row);
    fill_flags(session, row, is_last_caution_lap);
    // The laps are text; if it holds no number, the total is left unset.
    if (entry && entry->laps)
        if (const auto laps = number_from<std::int64_t>(trim(*entry->laps)))
            session.total_race_laps = race_laps(*laps);
    return session;
}

GameSessionStatus game_session_status(const Row& row, bool watches) {
    // Goes before the question of who watches, so a spectator too is told Unknown while the state
    // is.
    if (state_of(row) == State::none) return GameSessionStatus::Unknown;
    return watches || row.flag("IsOnTrack") ? GameSessionStatus::Active : GameSessionStatus::MenuOrInactive;
}

}
