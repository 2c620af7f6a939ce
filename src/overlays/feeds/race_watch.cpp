#include "overlays/feeds/race_watch.h"

#include "base/numbers.h"
#include "base/sort_large.h"
#include "base/statistics.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>

namespace overlays {
namespace {

constexpr float least_lead = 0.5F;  // laps that a car is ahead of one that it is about to lap

float laps_driven(const Car& car) { return static_cast<float>(car.lap_number) + car.lap_distance; }
bool is_home(const Car& car) { return car.has_finished == true; }

// As they have finished
std::optional<float> seconds_ahead(const Car& car, const Car& other) {
    if (!car.delta_to_leader_ms || !other.delta_to_leader_ms
        || car.laps_behind_leader != other.laps_behind_leader)
        return std::nullopt;
    return static_cast<float>(*other.delta_to_leader_ms - *car.delta_to_leader_ms) / 1000;
}

bool is_about_to_lap(const Car& faster, const Car& slower) {
    constexpr float within_ms = 1500;
    if (faster.race_position >= slower.race_position || is_home(faster)) return false;
    const float apart = slower.lap_distance - faster.lap_distance;
    const auto lap_ms = plausible(faster.last_lap_time_ms);
    return laps_driven(faster) - laps_driven(slower) > least_lead && lap_ms && faster.is_on_track()
           && slower.is_on_track() && (apart - std::floor(apart)) * static_cast<float>(*lap_ms) <= within_ms;
}

// Behind a red flag, or because race control has asked for it. They don't all stop in the same moment.
bool comes_to_rest(const Field& field) {
    constexpr std::ptrdiff_t more_than_a_crash = 5;
    constexpr float crawling = 50;  // km/h
    const auto races = [](const Car& car) { return car.is_on_track() && !is_home(car); };
    const auto crawls = [&](const Car& car) { return races(car) && car.speed && *car.speed < crawling; };
    const auto slow = std::ranges::count_if(field.cars, crawls);
    return slow >= more_than_a_crash && 2 * slow > std::ranges::count_if(field.cars, races);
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
    float farthest = 0;
    for (const Car& car : field.cars) farthest = std::max(farthest, laps_driven(car));
    for (const Car& car : field.cars) {
        const auto laps_it = [&](const Car& other) { return is_about_to_lap(other, car); };
        const bool is_safe = field.on_best_laps || farthest - laps_driven(car) <= least_lead;
        if (is_safe || std::ranges::none_of(field.cars, laps_it)) continue;
        found.insert(car.id);
        if (found_.contains(car.id)) confirmed_.insert(car.id);
    }
    found_ = std::move(found);
}

bool FinishTracker::has_place(std::int32_t position) const {
    return std::ranges::count(finished_, position, &Car::race_position) > 0;
}

// Most games move the others up when the winner leaves, and tell their gaps to the next one. One goes on
// listing him for a while.
bool FinishTracker::counts_from_another(const Field& field) const {
    if (!knows_winner_ || finished_.empty() || field.cars.empty()) return false;
    const auto has_won = [&](const Car& car) { return find_home(finished_, car) == &finished_.front(); };
    const Car& first = field.cars.front();
    return std::ranges::any_of(field.cars,
                               [&](const Car& car) { return car.race_position == 1 && !has_won(car); })
           || (std::ranges::none_of(field.cars, has_won) && !(first.delta_to_leader_ms > 0));
}

// Those who still drive get the places that are left.
void FinishTracker::share_places(Field& field) const {
    std::int32_t next = 1;
    for (Car& car : field.cars) {
        if (const Car* home = find_home(finished_, car)) {
            car.race_position = home->race_position;
            continue;
        }
        next = std::max(next, *car.race_position);
        while (has_place(next)) ++next;
        car.race_position = next++;
    }
    sort_large(field.cars, {}, &Car::race_position);
}

void FinishTracker::note(const Car& car, bool is_alone, bool gaps_are_wrong, Instant now) {
    constexpr std::chrono::seconds games_measure{3};  // behind the line, one value after the other
    // There the winner slows down already: what differs by more from the times at the line is none from it.
    // Some games take all computer drivers for home at once.
    constexpr std::int32_t as_measured = 500, at_once = 100;  // ms
    const bool is_on_winners_lap = car.laps_behind_leader.value_or(0) == 0;
    const Car* known = find_home(finished_, car);
    const auto index = static_cast<std::size_t>(known ? known - finished_.data() : std::ssize(finished_));
    if (known && now - home_since_[index] > games_measure) return;
    Car home = car;
    if (known) {
        home.race_position = known->race_position;
    } else if (finished_.empty() && knows_winner_ && !is_alone) {
        // While a car's lap is not counted yet, those around it seem to be one place further up: who is first
        // across the line has won. Who is listed alone has others before him all the same.
        home.race_position = 1;
    } else {
        while (has_place(*home.race_position)) ++*home.race_position;
    }
    const Instant at_line = known ? home_since_[index] : now;
    const auto behind = [&](Instant other) {
        return saturated<std::int32_t>(seconds_between(other, at_line) * 1000);
    };
    const auto is_none_of_line = [&](std::optional<std::int32_t> gap, std::int32_t measured) {
        return knows_winner_ && !has_paused_ && measured > at_once
               && std::abs(gap.value_or(INT32_MAX) - measured) > as_measured;
    };
    const std::int32_t behind_winner = behind(home_since_.empty() ? now : home_since_.front());
    if (gaps_are_wrong) {
        home.delta_to_leader_ms = known ? known->delta_to_leader_ms : behind_winner;
        home.gap_to_front_ms = known ? known->gap_to_front_ms : std::nullopt;
    } else if (is_on_winners_lap && is_none_of_line(home.delta_to_leader_ms, behind_winner)) {
        home.delta_to_leader_ms = behind_winner;
        home.gap_to_front_ms.reset();
    }
    // Who comes home through the pit lane is soon passed by the next one.
    const auto front = std::ranges::find(finished_, *home.race_position - 1, &Car::race_position);
    if (home.gap_to_front_ms && front != finished_.end()
        && front->laps_behind_leader == home.laps_behind_leader) {
        const std::int32_t behind_front =
            behind(home_since_[static_cast<std::size_t>(front - finished_.begin())]);
        if (is_none_of_line(home.gap_to_front_ms, behind_front)) home.gap_to_front_ms = behind_front;
    }
    if (!known) {
        finished_.emplace_back();
        home_since_.push_back(now);
    }
    finished_[index] = std::move(home);
}

void FinishTracker::take_result(const Field& field, Instant now) {
    finished_.clear();
    std::ranges::copy_if(field.cars, std::back_inserter(finished_), is_home);
    home_since_.assign(finished_.size(), now);
    knows_winner_ = true;
}

void FinishTracker::keep_result(Field& field) const {
    const Car* focused = field.focused();
    const Car* own = focused ? find_home(finished_, *focused) : nullptr;
    std::vector<const Car*> gone;
    for (const Car& home : finished_) gone.push_back(&home);
    for (Car& car : field.cars) {
        const Car* home = find_home(finished_, car);
        if (!home) continue;
        std::erase(gone, home);
        if (!home->name.empty()) car.name = home->name;  // a team-mate may sit in his car by now
        car.class_position = home->class_position;
        car.delta_to_leader_ms = home->delta_to_leader_ms;
        car.gap_to_front_ms = home->gap_to_front_ms;
        car.laps_behind_leader = home->laps_behind_leader;
        car.last_lap_time_ms = home->last_lap_time_ms;
        car.best_lap_time_ms = home->best_lap_time_ms;
        car.pit_status.reset();  // where he parks is no stop
        if (own) car.gap_to_player_seconds = seconds_ahead(*home, *own);
    }
    for (const Car* home : gone) {
        Car& car = field.cars.emplace_back(*home);
        car.id = own_car_id - *home->race_position;  // no camera finds him, and another may have his
        car.pit_status.reset();
        car.world_position.reset();
        car.speed.reset();
        if (own) car.gap_to_player_seconds = seconds_ahead(*home, *own);
    }
    if (!gone.empty()) sort_large(field.cars, {}, &Car::race_position);
}

void FinishTracker::step(Field& field, Instant now, bool is_paused) {
    const bool was_silent = now - std::exchange(stepped_at_, now).value_or(now) > std::chrono::seconds(1);
    has_paused_ |= !finished_.empty() && (is_paused || was_silent);
    if (field.on_best_laps) return;
    if (field.is_result) {
        take_result(field, now);
        return keep_result(field);
    }
    if (finished_.empty() && std::ranges::none_of(field.cars, is_home)) {
        knows_winner_ |= !field.cars.empty();
        return;
    }
    const bool is_alone =
        field.cars.size() == 1
        && (finished_.empty() || (finished_.size() == 1 && find_home(finished_, field.cars.front())));
    const bool gaps_are_wrong = counts_from_another(field);
    std::map<std::int32_t, std::int32_t> by_game;  // their places, by id
    for (const Car& car : field.cars) by_game[car.id] = *car.race_position;
    if (!is_alone) share_places(field);
    for (const Car& car : field.cars)
        if (is_home(car)) note(car, is_alone, gaps_are_wrong, now);
    if (is_alone) return;
    share_places(field);
    for (const Car& car : field.cars) field.kept_places[by_game[car.id]] = *car.race_position;
    for (Car& car : field.cars)
        if (gaps_are_wrong && !is_home(car)) car.delta_to_leader_ms.reset();
    keep_result(field);
}

bool is_running(const telemetry::SessionContext& session) {
    return session.session_phase.value_or(telemetry::session_phase::running)
           == telemetry::session_phase::running;
}

void LapsAfterZero::step(Field& field, const telemetry::SessionContext& session) {
    const Car* leader = field.at(1);
    if (!session.is_race() || !session.time_remaining_ms || !leader) return;
    if (*session.time_remaining_ms > 0) {
        had_time_ = true;
        last_.reset();
    } else if (had_time_ && !last_) {
        last_ = leader->lap_number + session.laps_after_zero;
    }
    field.last_lap = last_;
}

void Retired::step(const Field& field, const telemetry::SessionContext& session, Instant now) {
    namespace phases = telemetry::session_phase;
    if (!session.is_race()) return;
    // Who leaves the grid has given nothing up. A game may call it running until it tells all.
    const bool has_begun = session.session_phase.value_or(phases::running) >= phases::running;
    for (const Car& car : field.cars) {
        if (car.name.empty()) continue;  // the game tells only the driver's own place
        // Who comes back may get the id of another who has left.
        auto known =
            std::ranges::find_if(seen_, [&](const Seen& each) { return is_same_car(each.car, car); });
        if (known == seen_.end())  // a team-mate may have taken over
            known = std::ranges::find(seen_, car.id, [](const Seen& each) { return each.car.id; });
        if (known != seen_.end())
            *known = {car, now};
        else if (has_begun)
            seen_.push_back({car, now});
    }
}

std::vector<Car> Retired::cars(Instant now) const {
    // Whose car stood on the track does not.
    const auto may_come_back = [](const Car& car) {
        return std::chrono::seconds(car.stands_on_track() ? 0 : 10);
    };
    std::vector<Car> gone;
    for (const Seen& each : seen_)
        if (now - each.at > may_come_back(each.car)) gone.push_back(each.car);
    std::ranges::stable_sort(gone, std::greater(), [](const Car& car) { return laps_driven(car); });
    return gone;
}

std::vector<StoppedCars::Stop> StoppedCars::step(const Field& field, const telemetry::SessionContext& session,
                                                 Instant now) {
    const bool waits_for_finishers =
        session.is_race() && session.session_phase == telemetry::session_phase::over;
    const bool is_watched = is_running(session) || waits_for_finishers;
    const bool all_stop = comes_to_rest(field);
    std::vector<Stop> stops;
    for (const Car& car : field.cars) {
        const bool stands = car.stands();
        if (!stands) have_driven_.insert(car.id);
        // Some games do not say that the cars still stand on the grid. Who is home may park where he likes.
        if (!is_watched || is_home(car) || !car.is_on_track() || !stands || !have_driven_.contains(car.id)) {
            standing_.erase(car.id);
            continue;
        }
        Standing& standing = standing_.try_emplace(car.id, Standing{now}).first->second;
        if (all_stop && !standing.told) standing.since = now;  // in trouble is who stays when they go on
        if (standing.told || now - standing.since < std::chrono::seconds(5)) continue;
        standing.told = true;
        stops.push_back({++count_, car.name, car.id, session.session_elapsed_ms});
    }
    return stops;
}

bool StoppedCars::is_stopped(std::int32_t id) const {
    const auto found = standing_.find(id);
    return found != standing_.end() && found->second.told;
}

}
