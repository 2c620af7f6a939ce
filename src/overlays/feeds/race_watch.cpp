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

bool FinishTracker::has_place(std::int32_t position) const {
    return std::ranges::count(finished_, position, &Car::race_position) > 0;
}

void FinishTracker::note(const Car& car, bool is_alone, Instant now) {
    constexpr std::chrono::seconds games_measure{3};  // behind the line, one value after the other
    const auto [since, is_new] = home_since_.try_emplace(car.id, now);
    if (!is_new) {
        if (now - since->second > games_measure) return;
        Car& known = *std::ranges::find(finished_, car.id, &Car::id);
        const auto position = known.race_position;
        known = car;
        known.race_position = position;
        return;
    }
    // While a car's lap is not counted yet, those around it seem to be one place further up: who is first
    // across the line has won, and everybody else gets the next place that is free. Who is listed alone has
    // others before him all the same.
    std::int32_t position = finished_.empty() && !is_alone ? 1 : *car.race_position;
    while (has_place(position)) ++position;
    finished_.push_back(car);
    finished_.back().race_position = position;
}

void FinishTracker::step(Field& field, Instant now) {
    for (const Car& car : field.cars)
        if (!field.on_best_laps && car.has_finished == true) note(car, field.cars.size() == 1, now);
    if (finished_.empty() || field.cars.size() == 1) return;
    std::int32_t next_place = 1;
    for (Car& car : field.cars) {
        const auto home = std::ranges::find(finished_, car.id, &Car::id);
        if (home == finished_.end()) {  // the others share what is left
            while (has_place(next_place)) ++next_place;
            car.race_position = next_place++;
            continue;
        }
        car.race_position = home->race_position;
        car.delta_to_leader_ms = home->delta_to_leader_ms;
        car.gap_to_front_ms = home->gap_to_front_ms;
        car.laps_behind_leader = home->laps_behind_leader;
        car.last_lap_time_ms = home->last_lap_time_ms;
        car.best_lap_time_ms = home->best_lap_time_ms;
    }
    std::ranges::stable_sort(field.cars, {}, &Car::race_position);
}

bool is_running(const telemetry::SessionContext& session) {
    return session.session_phase.value_or(telemetry::session_phase::running)
           == telemetry::session_phase::running;
}

std::vector<StoppedCars::Stop> StoppedCars::step(const Field& field, const telemetry::SessionContext& session,
                                                 Instant now) {
    std::vector<Stop> stops;
    for (const Car& car : field.cars) {
        const bool stands = car.speed.value_or(NAN) < 5;
        if (!stands) have_driven_.insert(car.id);
        // Some games do not say that the cars still stand on the grid.
        if (!is_running(session) || !is_on_track(car) || !stands || !have_driven_.contains(car.id)) {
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
