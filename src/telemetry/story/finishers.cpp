#include "telemetry/story/finishers.h"

#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <utility>
#include <vector>

namespace telemetry {
namespace {

bool shows_flag(const SessionContext& session) {
    return (session.session_phase >= session_phase::over && session.session_phase <= session_phase::results)
           || session.flag_status == flag_status::chequered;
}

bool tells_finishers(const TelemetryData& frame) {
    return std::ranges::any_of(frame.opponents.opponents,
                               [](const OpponentData& car) { return car.has_finished.has_value(); });
}

// At some tracks the place on the lap turns a moment behind the line. The clock of the lap turns there.
bool waits_for_turn(const OpponentData& car) {
    constexpr std::int32_t longest_ms = 10'000;
    return car.lap_distance > 0.9F && car.current_lap_time_ms > 0 && car.current_lap_time_ms < longest_ms;
}

// He is home at the line, and counted where the place turns. Who parks between the two never gets there.
void count_last_lap(OpponentData& car, std::int32_t lap_at_line) {
    if (car.lap_number != lap_at_line || car.lap_distance <= 0.5F) return;
    ++car.lap_number;
    car.lap_distance = 0;
}

}

// Right at the line the games shuffle the places for a moment.
void Finishers::note_leader(const TelemetryData& frame) {
    constexpr float line_is_near = 0.95F;
    const auto note = [&](std::int32_t car, std::int32_t lap, float lap_distance) {
        if (lap_distance <= line_is_near) std::tie(leader_, leaders_lap_) = std::pair(car, lap);
    };
    if (frame.opponents.player_position == 1)
        note(player, frame.lap_number, frame.normalized_position.value_or(0));
    for (const OpponentData& car : frame.opponents.opponents)
        if (car.race_position == 1) note(car.id, car.lap_number, car.lap_distance);
}

// Who has driven as far as the leader and is here before him has passed him on the last metres. Without
// standings there is nobody to wait for.
void Finishers::cross(std::int32_t car, std::int32_t lap) {
    if (!leader_ || lap >= leaders_lap_) leader_is_home_ = true;
    if (leader_is_home_) home_.try_emplace(car, lap);
}

void Finishers::step(TelemetryData& frame, bool player_crossed_line) {
    std::optional<bool>& own = frame.signs.has_finished;
    if (!own && frame.outcome != Outcome::open) own = frame.outcome == Outcome::finished;
    if (frame.session.kind() != SessionKind::race) {
        *this = Finishers();
        return;
    }
    if (own && tells_finishers(frame)) return;

    const bool flag_is_out = shows_flag(frame.session);
    if (!flag_is_out) {
        home_.clear();
        leader_is_home_ = false;
    }
    struct Crossing {
        std::int32_t car, lap;
    };
    std::vector<Crossing> crossings;
    if (player_crossed_line) crossings.push_back({player, before_[player].lap});
    before_[player].lap = frame.lap_number;
    for (const OpponentData& car : frame.opponents.opponents) {
        const Seen now{car.lap_number, car.lap_distance, waits_for_turn(car)};
        const Seen seen = std::exchange(before_[car.id], now);
        const bool has_turned = seen.lap_distance - now.lap_distance > 0.5F;
        const bool is_at_line = has_turned || (now.is_over_line && seen.lap_distance > 0.5F);
        if (is_at_line && !seen.is_over_line) crossings.push_back({car.id, seen.lap});
    }
    if (flag_is_out) {  // of those who cross the line in one tick, who has come farthest is the first
        std::ranges::stable_sort(crossings, std::greater(), &Crossing::lap);
        for (const Crossing& crossing : crossings) cross(crossing.car, crossing.lap);
    }
    if (!leader_is_home_) note_leader(frame);

    if (!own) {
        const auto home = home_.find(player);
        own = home != home_.end();
        // The others' counter of his laps turns later than that of his own page.
        if (std::optional<std::int32_t>& lap = frame.opponents.player_lap; *own && lap)
            lap = std::max(*lap, home->second + 1);
    }
    for (OpponentData& car : frame.opponents.opponents) {
        if (car.has_finished) continue;
        // Games give the id of who has left to the next who joins, and he has driven nothing yet.
        const auto home = home_.find(car.id);
        car.has_finished = home != home_.end() && car.lap_number >= home->second;
        if (*car.has_finished) count_last_lap(car, home->second);
    }
}

}
