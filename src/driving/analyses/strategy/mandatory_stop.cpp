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

// Of a race for which no window is given, the stop can be made until its end; then a count has to say that
// there is one to make.
std::optional<Window> window_of(const telemetry::SessionContext& session, std::optional<float> now) {
    if (has_stop_window(session))
        return now ? std::optional(Window{static_cast<float>(*session.pit_window_start_seconds),
                                          static_cast<float>(*session.pit_window_end_seconds), false})
                   : std::nullopt;
    const float left = session.time_remaining_ms.value_or(0) / 1000;
    const bool is_known = session.missing_mandatory_pits_count() && left > 0 && std::isfinite(left);
    return is_known ? std::optional(Window{0, now.value_or(0) + left, true}) : std::nullopt;
}

// In seconds. Of a stint as long as the race the clock may run a little ahead.
std::optional<float> until_stint_ends(const telemetry::SessionContext& session) {
    constexpr float as_long_s = 120;
    const float stint = static_cast<float>(session.stint_time_remaining_ms.value_or(0)) / 1000;
    const bool ends_before_race =
        session.is_race() && stint > 0 && session.time_remaining_ms > 1000 * (stint + as_long_s);
    return ends_before_race ? std::optional(stint) : std::nullopt;
}

bool owes_stop_in_window(const telemetry::SessionContext& session) {
    // Where there are two to make, the game may call it done after the first.
    if (const auto missing = session.missing_mandatory_pits_count()) return *missing > 0;
    return session.mandatory_pit_done != true && has_stop_window(session);
}

// Of a window as long as the race he hears when a third of it is over: in time to plan, and not at the start.
MandatoryStop::Stage stage_of(int chances, bool is_whole_race, float window_laps) {
    using enum MandatoryStop::Stage;
    if (chances <= 1) return last_lap;
    if (chances <= (is_whole_race ? 5 : 3)) return closing;
    return is_whole_race && static_cast<float>(chances) > window_laps * 2 / 3 ? none : open;
}

struct LapWindow {
    std::int32_t start, end;  // laps done
    bool is_whole_race = false, is_named_lap = false;
};

// The lap that his race ends with: who has been lapped drives fewer than the winner.
std::int32_t last_lap_of(const Tick& tick) {
    const float to_go = std::min(tick.laps_to_go.value_or(1000), 1000.0F);
    return static_cast<std::int32_t>(std::lround(tick.laps_driven + to_go));
}

// Where the game names no end, only the first lap is sure. Who has let it pass may still have until the flag.
LapWindow window_from(std::int32_t start, const Tick& tick) {
    if (static_cast<std::int32_t>(tick.laps_driven) <= start)
        return {.start = start, .end = start + 2, .is_named_lap = true};
    return {start, last_lap_of(tick)};
}

std::optional<LapWindow> window_by_laps(const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    if (has_stop_window(session)) {
        const auto start = session.pit_window_start_lap, end = session.pit_window_end_lap;
        if (!start) return std::nullopt;
        return end ? LapWindow{*start, *end} : window_from(*start, tick);
    }
    if (!session.missing_mandatory_pits_count() || !(session.total_race_laps > 0)) return std::nullopt;
    return LapWindow{0, std::min(*session.total_race_laps, last_lap_of(tick)), true};
}

// Each stop that he owes takes a lap of its own.
int chances_with(int laps, int stops) { return std::max(laps - std::max(stops - 1, 0), 1); }

// Who is on his way in when it closes is too late.
std::optional<MandatoryStop> stop_by_laps(const LapWindow& window, float pace, float laps_driven, int stops) {
    const auto [start, end, is_whole_race, is_named_lap] = window;
    const auto done = static_cast<std::int32_t>(laps_driven);
    if (done < start || end - 1 - done < 1) return std::nullopt;
    const std::int32_t chances = chances_with(end - 1 - done, stops);
    const auto seconds = [&](float laps) { return laps * pace; };
    const auto stage = is_named_lap ? MandatoryStop::Stage::named_lap
                                    : stage_of(chances, is_whole_race, static_cast<float>(end - start));
    return MandatoryStop{stage, chances, seconds(static_cast<float>(start)), seconds(static_cast<float>(end)),
                         seconds(laps_driven)};
}

// s. By the lap's clock, which holds from line to line: by his place it goes to and fro by some seconds, and
// with it the lap that he is told. Who has lost time goes by his place.
float until_lap_ends(const telemetry::TelemetryData& frame, float pace) {
    const float by_place = (1 - lap_fraction(frame, pace)) * pace;
    const float by_clock = pace - static_cast<float>(std::max(frame.current_lap_time_ms, 0)) / 1000;
    return std::fabs(by_clock - by_place) < 0.08F * pace ? by_clock : by_place;
}

std::optional<MandatoryStop> stop_by_clock(const Window& window, float now,
                                           const telemetry::TelemetryData& frame, float pace, int stops) {
    if (now < window.start) return std::nullopt;
    const float to_pits = until_lap_ends(frame, pace);
    const float spare = window.end - now - to_pits;
    if (!(spare > 0)) return std::nullopt;  // too late
    const int chances = chances_with(static_cast<int>(std::min(spare / pace, 1000.0F)) + 1, stops);
    const float laps = (window.end - window.start) / pace;
    return MandatoryStop{stage_of(chances, window.is_whole_race, laps), chances, window.start, window.end,
                         now};
}

std::optional<MandatoryStop> stop_in_window(const Tick& tick, float pace, std::optional<float> now) {
    const telemetry::TelemetryData& frame = tick.frame;
    const int stops = frame.session.missing_mandatory_pits_count().value_or(1);
    if (const auto window = window_by_laps(tick)) return stop_by_laps(*window, pace, tick.laps_driven, stops);
    const auto window = window_of(frame.session, now);
    return window ? stop_by_clock(*window, now.value_or(0), frame, pace, stops) : std::nullopt;
}

}

bool has_stop_window(const telemetry::SessionContext& session) {
    const auto is_one = [](std::optional<std::int32_t> start, std::optional<std::int32_t> end) {
        return start && end && *start >= 0 && *start < *end;
    };
    return session.is_race()
           && (is_one(session.pit_window_start_seconds, session.pit_window_end_seconds)
               || is_one(session.pit_window_start_lap, session.pit_window_end_lap.value_or(INT32_MAX)));
}

bool owes_stop(const telemetry::SessionContext& session) {
    return owes_stop_in_window(session) || until_stint_ends(session);
}

std::optional<MandatoryStop> mandatory_stop(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    const telemetry::SessionContext& session = frame.session;
    const auto pace = tick.pace;
    if (!pace || session.session_phase != telemetry::session_phase::running) return std::nullopt;
    const auto now = telemetry::seconds_since_green(session, tick.green_at_ms);
    const auto stint = until_stint_ends(session);
    const bool has_window = owes_stop_in_window(session);
    const auto stop = has_window ? stop_in_window(tick, *pace, now) : std::nullopt;
    if (!stint || (has_window && !stop)) return stop;  // that one is still to open, and comes first
    const float begin = now.value_or(0);
    auto at_stints_end = stop_by_clock({begin, begin + *stint, true}, begin, frame, *pace, 1);
    if (at_stints_end) at_stints_end->ends_stint = true;
    return stop && at_stints_end && stop->chances <= at_stints_end->chances ? stop : at_stints_end;
}

bool has_missed_stop(const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    const bool is_known =
        session.pit_window_start_lap || telemetry::seconds_since_green(session, tick.green_at_ms);
    return is_known && tick.pace && session.session_phase == telemetry::session_phase::running
           && has_stop_window(session) && owes_stop_in_window(session) && !mandatory_stop(tick)
           && !stop_window_to_come(tick);
}

std::optional<StopWindow> stop_window_to_come(const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    if (!owes_stop_in_window(session) || !has_stop_window(session)) return std::nullopt;
    if (const auto by_laps = window_by_laps(tick)) {
        if (!(static_cast<float>(by_laps->start) > tick.laps_driven)) return std::nullopt;
        return StopWindow{by_laps->start + 1, by_laps->end - 1};
    }
    const auto now = telemetry::seconds_since_green(session, tick.green_at_ms);
    const auto window = window_of(session, now);
    if (!window || !(tick.pace > 0.0F) || !(window->start > *now)) return std::nullopt;
    // On the formation lap the first one is still to begin.
    const float to_pits =
        tick.frame.before_race_start() ? *tick.pace : until_lap_ends(tick.frame, *tick.pace);
    // At whose ends the second is still to come, from this lap on
    const auto laps_before = [&](float second) {
        const float laps = (second - *now - to_pits) / *tick.pace;
        return laps < 0 ? 0 : static_cast<std::int32_t>(std::min(laps, 1000.0F)) + 1;
    };
    const std::int32_t lap = std::max(tick.frame.lap_number, 1);
    return StopWindow{lap + laps_before(window->start), lap + std::max(laps_before(window->end) - 1, 0)};
}

}
