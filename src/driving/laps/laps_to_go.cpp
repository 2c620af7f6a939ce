#include "driving/laps/laps_to_go.h"

#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>

namespace driving {

float lap_fraction(const telemetry::TelemetryData& frame, std::optional<float> pace) {
    const float seconds = static_cast<float>(std::max(frame.current_lap_time_ms, 0)) / 1000;
    if (const auto place = frame.normalized_position; place >= 0.0F && place <= 1.0F) {
        // On some tracks it turns up to two seconds after the lap has begun.
        const bool has_just_begun = seconds > 0 && seconds < 3;
        return has_just_begun && *place > 0.9F ? 0 : *place;
    }
    return pace ? std::min(seconds / *pace, 1.0F) : 0;
}

namespace {

// The lap on which a car has done so many. Where that is just before or behind the line, the estimate goes to
// and fro, and what was told before holds.
std::int32_t lap_at(float laps, const std::optional<std::int32_t>& before, float laps_to_go) {
    const float doubt = std::min(0.02F * laps_to_go, 0.2F);
    const bool holds = before && laps > static_cast<float>(*before) - 1 - doubt
                       && laps <= static_cast<float>(*before) + doubt;
    return holds ? *before : static_cast<std::int32_t>(std::ceil(laps));
}

// On the grid a car stands at the end of a lap that has not begun, and needs some seconds to the line.
bool has_line_before_it(std::int32_t clock_ms, float driven) {
    constexpr std::int32_t from_last_row = 12'000;
    return clock_ms <= 0 || (clock_ms < from_last_row && driven > 0.9F);
}

// On the straights it drives more of the lap in a second than in the corners.
float share_of_time(float driven, const coaching::ReferenceTimes* usual_lap) {
    if (!usual_lap) return driven;
    const double metres = double{driven} * usual_lap->lap_length_m;
    return static_cast<float>(usual_lap->at(metres) / usual_lap->at(usual_lap->lap_length_m));
}

float laps_done(const PlaceInRace& car) { return static_cast<float>(car.lap_number - 1) + car.driven; }

// How long a lap takes the car, beside the driver's: 0.9 is faster. By their best ones, as the last may have
// led through the pits.
float lap_time_of(const telemetry::OpponentData& car, const telemetry::SessionOpponents& standings) {
    const auto best = [](std::optional<std::int32_t> ms) { return static_cast<float>(ms.value_or(0)); };
    const float other = best(car.best_lap_time_ms), own = best(standings.player_best_lap_time_ms);
    return other > 0 && own > 0 ? std::clamp(other / own, 0.7F, 1.05F) : 1;
}

}

std::optional<PlaceInRace> leader_of(const telemetry::TelemetryData& frame,
                                     const telemetry::SessionOpponents& standings, std::optional<float> pace,
                                     const std::optional<PlaceInRace>& found) {
    if (standings.player_position == 1 || frame.session.ends_for_each)
        return PlaceInRace{frame.opponents.player_lap.value_or(frame.lap_number), lap_fraction(frame, pace)};
    const auto& cars = standings.opponents;
    const auto leader = std::ranges::find(cars, 1, &telemetry::OpponentData::race_position);
    if (leader == cars.end()) return found;
    if (!leader->is_active || leader->lap_number < 1) return std::nullopt;
    return PlaceInRace{leader->lap_number, leader->lap_distance, lap_time_of(*leader, standings)};
}

float FormationLap::laps_to_green(const telemetry::TelemetryData& frame) {
    constexpr float grid = 0.1F;  // of the lap, before and behind the line
    const telemetry::SessionContext& session = frame.session;
    const bool is_rolling =
        frame.before_race_start() && session.session_phase == telemetry::session_phase::formation_lap;
    const float driven = frame.normalized_position.value_or(0);
    has_left_grid_ = is_rolling && (has_left_grid_ || (driven > grid && driven < 1 - grid));
    if (is_rolling) return has_left_grid_ ? std::clamp(1 - driven, 0.0F, 1.0F) : 1;
    // Before a standing start there may be one, or none.
    return frame.before_race_start() && session.race_start && session.race_start->is_rolling ? 1 : 0;
}

std::optional<float> RaceEnd::laps_to_go(const telemetry::TelemetryData& frame, std::optional<float> pace,
                                         const std::optional<PlaceInRace>& leader, bool is_pace_rough,
                                         const coaching::ReferenceTimes* usual_lap) {
    constexpr float another_class = 0.96F, much_quicker = 0.65F;
    const telemetry::SessionContext& session = frame.session;
    if (!session.is_race()) return std::nullopt;
    if (frame.outcome != telemetry::Outcome::open || frame.signs.has_finished.value_or(false)) return 0;
    PlaceInRace own{frame.opponents.player_lap.value_or(frame.lap_number), lap_fraction(frame, pace)};
    PlaceInRace first = leader.value_or(own);
    if (frame.before_race_start()) {  // some games count the formation lap as 0, or as -1
        own.lap_number = first.lap_number = 1;
        own.driven = first.driven = 0;
    } else if (own.lap_number == 1 && has_line_before_it(frame.current_lap_time_ms, own.driven)) {
        own.driven = 0;
        if (first.lap_number == 1) first.driven = 0;
    }
    if (session.total_race_laps > 0 && own.lap_number > *session.total_race_laps) return 0;
    const float driven = laps_done(own);
    for (PlaceInRace* car : {&own, &first}) car->driven = share_of_time(car->driven, usual_lap);
    if (leader) laps_down_ = std::max(static_cast<std::int32_t>(laps_done(first) - laps_done(own)), 0);

    const float seconds = session.time_remaining_ms.value_or(NAN) / 1000;
    const float least_pace = pace.value_or(0) * (is_pace_rough ? much_quicker : 1);
    const float leaders_lap_s = least_pace * first.lap_time * (1 - first.driven);
    is_time_up_ = seconds <= 0 || (leader && leaders_lap_s > 1.03F * seconds + 2);
    if (!(seconds <= 0))
        own_at_zero_.reset();
    else if (!own_at_zero_)
        own_at_zero_ = own;
    was_lapped_ = was_lapped_ || session.flag_status == telemetry::flag_status::blue;
    // Nobody is half a lap ahead of a driver whom he has not lapped.
    may_last_longer_ = !leader && own_at_zero_ && (was_lapped_ || own_at_zero_->driven > 0.5F)
                       && own.lap_number <= own_at_zero_->lap_number + session.laps_after_zero;
    if (seconds > 0 && pace) {
        const float laps = seconds / (*pace * first.lap_time);
        time_up_on_ = lap_at(laps_done(first) + laps, time_up_on_, laps);
    } else if (!(seconds <= 0)) {
        time_up_on_.reset();
    } else if (!time_up_on_) {
        time_up_on_ = first.lap_number;
    } else if (!leader && own.lap_number > *time_up_on_ + session.laps_after_zero) {
        // Nobody has finished yet, so the leader was behind him on the road.
        time_up_on_ = own.lap_number - session.laps_after_zero;
    }

    std::optional<std::int32_t> last = session.laps_remaining(own.lap_number - 1);
    if (last) *last += own.lap_number - 1;
    if (time_up_on_) {
        const std::int32_t by_time = *time_up_on_ + session.laps_after_zero;
        last = std::min(last.value_or(by_time), by_time);
    }
    if (!last) return std::nullopt;
    if (first.lap_time > another_class) {
        last = *last - laps_down_;
    } else {
        constexpr float a_stop = 0.3F;  // laps
        float until_flag = (static_cast<float>(*last) - laps_done(first)) * first.lap_time;
        if (first.is_reckoned) until_flag = std::max(until_flag, 0.001F);
        constexpr float by_time = 0.02F, by_distance = 0.07F;
        find_own_last(laps_done(own), until_flag, usual_lap ? by_time : by_distance);
        last = own_last_;
        may_last_longer_ =
            first.is_reckoned && laps_done(own) + until_flag + a_stop > static_cast<float>(*last);
    }
    return std::max(static_cast<float>(*last) - driven, 0.0F);
}

// Shortly before the flag nothing is held on to: a last lap that comes late is better than one that is none.
void RaceEnd::find_own_last(float own_laps, float until_flag, float doubt) {
    constexpr float few_laps = 1.5F, side_by_side = 0.01F;
    const auto lap_after = [](float laps) { return static_cast<std::int32_t>(std::ceil(laps)); };
    if (until_flag > few_laps)
        own_last_ = lap_at(own_laps + until_flag, own_last_, until_flag);
    else if (until_flag > 0)
        own_last_ = lap_after(own_laps + until_flag + side_by_side + doubt * std::min(until_flag, 1.0F));
    else if (!is_leader_home_)
        own_last_ = lap_after(own_laps + side_by_side);
    is_leader_home_ = until_flag <= 0;
}

}
