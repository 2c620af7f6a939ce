#include "overlays/feeds/race_watch.h"

#include "base/numbers.h"
#include "base/statistics.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>

namespace overlays {
namespace {

bool is_about_to_lap(const Car& faster, const Car& slower) {
    constexpr float within_ms = 1500;
    if (faster.race_position >= slower.race_position) return false;
    const float apart = slower.lap_distance - faster.lap_distance;
    const float laps_ahead =
        static_cast<float>(faster.lap_number) - static_cast<float>(slower.lap_number) - apart;
    const auto lap_ms = plausible(faster.last_lap_time_ms);
    return laps_ahead > 0.5F && lap_ms && is_on_track(faster) && is_on_track(slower)
           && (apart - std::floor(apart)) * static_cast<float>(*lap_ms) <= within_ms;
}

}

std::string_view GapTrendWindows::battle_gap_trend(std::int32_t focused, std::int32_t other, float gap,
                                                   Instant now) {
    const auto is_old = [&](const Sample& sample) { return now - sample.at > std::chrono::seconds(5); };
    std::erase_if(pairs_, [&](const auto& pair) { return is_old(pair.second.back()); });
    std::deque<Sample>& window = pairs_[{focused, other}];
    window.push_back({now, gap});
    while (is_old(window.front())) window.pop_front();
    if (window.size() < 30 || window.front().at == now) return "stable";
    const double change = slope(
        window, [&](const Sample& sample) { return seconds_between(window.front().at, sample.at); },
        [](const Sample& sample) { return double{sample.gap}; });
    return change >= 0.05 ? "extending" : change <= -0.05 ? "closing" : "stable";
}

void BlueFlags::step(const Field& field) {
    std::set<std::int32_t> found;
    confirmed_.clear();
    for (const Car& car : field.cars) {
        const auto laps_it = [&](const Car& other) { return is_about_to_lap(other, car); };
        if (field.on_best_laps || std::ranges::none_of(field.cars, laps_it)) continue;
        found.insert(car.id);
        if (found_.contains(car.id)) confirmed_.insert(car.id);
    }
    found_ = std::move(found);
}

void FinishTracker::note_leader(const Field& field) {
    const Car* leader = field.at(1);
    // Right at the line the games shuffle the places for a moment.
    if (!leader || leader->lap_distance > 0.95F) return;
    leader_ = leader->id;
}

void FinishTracker::step(const Field& field, const telemetry::SessionContext& session) {
    const bool flag_is_out = !field.on_best_laps
                             && (session.session_phase >= telemetry::session_phase::over
                                 || session.flag_status == telemetry::flag_status::chequered);
    if (!flag_is_out) finished_.clear();
    if (finished_.empty()) note_leader(field);
    if (flag_is_out && leader_) {
        // Most games show the flag once the winner has passed. A race by time may also be over while he is
        // still on his last lap.
        const float has_just_passed = session.total_race_laps ? 0.05F : 0.01F;
        const auto before = lap_fractions_.find(*leader_);
        if (before != lap_fractions_.end() && before->second <= has_just_passed)
            finished_.try_emplace(*leader_, 1);
    }
    for (const Car& car : field.cars) {
        float& before = lap_fractions_[car.id];
        const bool crosses_the_line = before - car.lap_distance > 0.5F;
        if (flag_is_out && crosses_the_line && (!finished_.empty() || car.id == leader_))
            finished_.try_emplace(car.id, *car.race_position);
        before = car.lap_distance;
    }
}

std::int32_t FinishTracker::position_of(const Car& car) const {
    const auto found = finished_.find(car.id);
    return found == finished_.end() ? *car.race_position : found->second;
}

bool is_running(const telemetry::SessionContext& session) {
    return session.session_phase.value_or(telemetry::session_phase::running)
           == telemetry::session_phase::running;
}

std::vector<StoppedCars::Stop> StoppedCars::step(const Field& field, const telemetry::SessionContext& session,
                                                 Instant now) {
    std::vector<Stop> stops;
    for (const Car& car : field.cars) {
        if (!is_running(session) || !is_on_track(car) || !(car.speed.value_or(NAN) < 5)) {
            standing_.erase(car.id);
            continue;
        }
        Standing& standing = standing_.try_emplace(car.id, Standing{now}).first->second;
        if (standing.told || now - standing.since < std::chrono::seconds(5)) continue;
        standing.told = true;
        stops.push_back(
            {++count_, car.name, car.id, saturated<std::int32_t>(session.session_elapsed_ms.value_or(0))});
    }
    return stops;
}

bool StoppedCars::is_stopped(std::int32_t id) const {
    const auto found = standing_.find(id);
    return found != standing_.end() && found->second.told;
}

}
