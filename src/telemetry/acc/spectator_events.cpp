#include "telemetry/acc/spectator_events.h"

#include "base/row_for.h"
#include "base/text.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>

namespace telemetry::acc {
namespace {

using broadcasting::Car;
using broadcasting::EventType;
using broadcasting::Location;
using broadcasting::session_milliseconds;
using Type = BroadcastEventType;

bool has_digit(const std::string& text) {
    return std::ranges::any_of(text, [](char letter) { return letter >= '0' && letter <= '9'; });
}
bool has_letter(const std::string& text) {
    return !std::ranges::all_of(text, [](char letter) { return letter >= '0' && letter <= '9'; });
}

Type type_of(EventType type) {
    constexpr std::array types{Type::Unknown,        Type::GreenFlag,      Type::SessionOver,
                               Type::Penalty,        Type::Accident,       Type::LapCompleted,
                               Type::BestSessionLap, Type::BestPersonalLap};
    return row_for(types, type);
}

std::optional<std::string> if_any(std::string text) {
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}

std::pair<std::uint16_t, std::uint16_t> pair_of(const Car& a, const Car& b) {
    return std::minmax(a.car_index, b.car_index);
}

bool is_racing(const Car& car) {
    return car.location == Location::none || car.location == Location::on_track;
}

float distance_on_lap(const Car& a, const Car& b) {
    const float apart = std::fabs(a.spline_position - b.spline_position);
    return std::min(apart, 1 - apart);
}

// Of two that are near each other
bool is_ahead(const Car& a, const Car& b) {
    return std::remainder(a.spline_position - b.spline_position, 1.0F) >= 0;
}

bool are_within(const Car& a, const Car& b, float limit) {
    return a.laps == b.laps && is_racing(a) && is_racing(b) && distance_on_lap(a, b) <= limit;
}

int frames_of(float seconds, float frames_per_second) {
    return static_cast<int>(std::clamp(std::round(seconds * frames_per_second), 1.0F, 255.0F));
}

}

std::vector<BroadcastEvent> game_events(const broadcasting::Client& client, Instant now) {
    constexpr std::chrono::seconds oldest{300};
    std::vector<BroadcastEvent> events;
    for (auto heard = client.heard().events.rbegin(); heard != client.heard().events.rend(); ++heard) {
        if (now - heard->arrived >= oldest || !heard->session_time) continue;
        // The game announces a best lap twice, and only once with the lap's time.
        if (heard->type == EventType::best_session_lap
            && !(has_digit(heard->message) && has_letter(heard->message)))
            continue;
        events.push_back(
            {.event_type = type_of(heard->type),
             .message = heard->message,
             .time_ms = session_milliseconds(*heard->session_time),
             .car_index = heard->car_index,
             .driver_name =
                 if_any(heard->driver.empty() ? client.driver_name(heard->car_index) : heard->driver),
             .detail = if_any(heard->message),
             .lap_time_ms = heard->lap_time_ms,
             .is_disqualification = lower(heard->message).find("disqualif") != std::string::npos});
    }
    return events;
}

SpectatorEvents::SpectatorEvents(float frames_per_second)
    : overtake_frames_(frames_of(0.3F, frames_per_second)), battle_frames_(frames_of(3, frames_per_second)) {}

void SpectatorEvents::update(const broadcasting::Client& client, std::int32_t session_time) {
    client_ = &client;
    now_ = session_time;
    const auto& session = *client.heard().session;
    const Cars cars = client.active_cars();
    const bool runs = session.session_phase == session_phase::running;
    const bool is_race = session.session_type >= session_type::race
                         && session.session_type <= session_type::hotstint
                         && (runs || session.session_phase == session_phase::over);
    std::vector<BroadcastEvent> found;
    const auto add = [&](std::vector<BroadcastEvent> events) {
        std::ranges::move(events, std::back_inserter(found));
    };
    follow_finish(cars, !runs);
    Cars racing = cars;
    std::erase_if(racing, [&](const Car* car) { return home_.contains(car->car_index); });
    constexpr std::int32_t start_takes = 30'000;  // ms, in which everybody is close to everybody
    if (is_race) add(overtakes(racing));
    if (runs) add(pit_visits(cars));
    if (is_race && now_ >= start_takes) add(battles(std::move(racing)));
    recent_.add(std::move(found), now_);
}

BroadcastEvent SpectatorEvents::event(Type type, const Car& car, std::string detail) const {
    std::string driver = client_->driver_name(car.car_index);
    std::string message = driver.empty() ? detail : driver + " " + detail;
    return {.event_type = type,
            .message = std::move(message),
            .time_ms = now_,
            .car_index = car.car_index,
            .driver_name = if_any(std::move(driver)),
            .detail = std::move(detail)};
}

// Once the time is up, the leader's next crossing ends his race, and everybody else's first one after that.
void SpectatorEvents::follow_finish(const Cars& cars, bool time_is_up) {
    if (!time_is_up) home_.clear();
    const auto has_crossed = [&](const Car& car) {
        const auto before = laps_.find(car.car_index);
        return time_is_up && before != laps_.end() && car.laps > before->second;
    };
    for (const Car* car : cars)
        if (car->position == 1 && has_crossed(*car)) home_.insert(car->car_index);
    for (const Car* car : cars) {
        if (!home_.empty() && has_crossed(*car)) home_.insert(car->car_index);
        laps_[car->car_index] = car->laps;
    }
}

std::vector<BroadcastEvent> SpectatorEvents::overtakes(const Cars& cars) {
    std::vector<BroadcastEvent> events;
    for (const Car* car : cars) {
        const std::uint16_t position = car->position;
        Place& place = places_.try_emplace(car->car_index, Place{position, position}).first->second;
        if (position == place.position || position != place.candidate) {
            place.candidate = position;
            place.frames = position == place.position ? 0 : 1;
        } else {
            ++place.frames;
        }
        if (position == place.position || place.frames < overtake_frames_) continue;
        if (position < place.position)
            if (auto found = overtake(*car, place.position, cars)) events.push_back(*std::move(found));
        place = {position, position, 0, place.position, now_};
    }
    const auto is_none = [&](const BroadcastEvent& pass, std::int32_t passed, bool is_due) {
        const auto passer = std::ranges::find(cars, pass.car_index, &Car::car_index),
                   other = std::ranges::find(cars, passed, &Car::car_index);
        if (passer == cars.end() || other == cars.end()) return false;
        return !is_racing(**other)
               || (is_due
                   && (!is_ahead(**passer, **other)
                       || !is_a_pass(pass.places->to, (*passer)->speed, (*other)->speed)));
    };
    std::ranges::move(passes_.settled(now_, is_none), std::back_inserter(events));
    return events;
}

// Who gains a place because another car has pitted has passed nobody, nor who takes over the place of one who
// has left the server: that one is listed with it for a while.
bool SpectatorEvents::has_changed_sides(const Car& other, const Car& car, std::uint16_t from) const {
    constexpr std::int32_t a_moment = 1000;
    const auto found = places_.find(other.car_index);
    if (found == places_.end() || other.position <= car.position) return false;
    const Place& known = found->second;
    // When two leave or pit at once, those behind them gain two places each, and one after the other.
    const bool has_just_changed = known.changed_at && std::abs(now_ - *known.changed_at) < a_moment;
    return (has_just_changed ? known.before : known.position) < from;
}

std::optional<BroadcastEvent> SpectatorEvents::overtake(const Car& car, std::uint16_t from,
                                                        const Cars& cars) {
    constexpr float near = 0.02F;
    const Car* overtaken = nullptr;
    for (const Car* other : cars) {
        if (other == &car || other->laps != car.laps || !is_racing(*other)
            || !is_a_pass(car.position, car.speed, other->speed) || distance_on_lap(*other, car) >= near
            || !has_changed_sides(*other, car, from))
            continue;
        if (other->position == car.position + 1) {
            overtaken = other;
            break;
        }
        if (!overtaken || distance_on_lap(*other, car) < distance_on_lap(*overtaken, car)) overtaken = other;
    }
    if (!overtaken || !is_racing(car)) return std::nullopt;
    BroadcastEvent found = event(Type::Overtake, car, fmt::format("P{}→P{}", from, car.position));
    found.places = {from, car.position};
    if (overtaken->position == car.position + 1)
        found.driver2_name = if_any(client_->driver_name(overtaken->car_index));
    // Behind the line the game orders the cars anew, one after the other, and some swap places for seconds.
    const bool is_in_doubt =
        !is_ahead(car, *overtaken) || ToldPasses::is_in_doubt(car.speed, overtaken->speed);
    return passes_.add(std::move(found), overtaken->car_index, is_in_doubt);
}

std::vector<BroadcastEvent> SpectatorEvents::pit_visits(const Cars& cars) {
    using enum Location;
    constexpr float farthest_drive = 50;  // m in a frame: a car taken back to its box drives no metre
    std::vector<BroadcastEvent> events;
    for (const Car* car : cars) {
        const PitState now{car->world_x, car->world_y, car->location};
        const auto [state, is_first] = pit_states_.try_emplace(car->car_index, now);
        const PitState before = std::exchange(state->second, now);
        if (is_first || before.location == now.location) continue;
        const bool has_driven = std::hypot(now.x - before.x, now.y - before.y) <= farthest_drive;
        const bool enters = (before.location == on_track && now.location == pit_entry)
                            || (before.location == on_track && now.location == pit_lane && has_driven);
        const bool leaves =
            (before.location == pit_lane || before.location == pit_exit) && now.location == on_track;
        if (enters) events.push_back(event(Type::PitEntry, *car, "pit entry"));
        if (leaves) events.push_back(event(Type::PitExit, *car, "pit exit"));
    }
    return events;
}

std::vector<BroadcastEvent> SpectatorEvents::battles(Cars cars) {
    constexpr float close = 0.005F, still_close = 0.008F;
    constexpr std::int32_t again_after = 30'000;
    const auto is_recent = [&](const Battle& battle) {
        return battle.announced_at && now_ >= *battle.announced_at
               && now_ - *battle.announced_at < again_after;
    };
    std::vector<BroadcastEvent> events;
    std::ranges::stable_sort(cars, {}, &Car::position);
    for (auto& [pair, battle] : battles_) battle.is_close = false;
    for (std::size_t i = 1; i < cars.size(); ++i) {
        const Car &ahead = *cars[i - 1], &behind = *cars[i];
        const auto known = battles_.find(pair_of(ahead, behind));
        const bool was_announced = known != battles_.end() && known->second.announced_at;
        if (!are_within(ahead, behind, was_announced ? still_close : close)) continue;
        Battle& battle = battles_[pair_of(ahead, behind)];
        battle.is_close = true;
        battle.frames = std::min(battle.frames + 1, 255);
        if (battle.frames < battle_frames_ || is_recent(battle)) continue;
        battle.announced_at = now_;
        const auto name = [&](const Car& car) {
            return if_any(client_->driver_name(car.car_index))
                .value_or(fmt::format("car #{}", car.car_index));
        };
        BroadcastEvent found = event(Type::Battle, behind, "battling " + name(ahead));
        found.message = name(behind) + " " + *found.detail;
        found.driver2_name = if_any(client_->driver_name(ahead.car_index));
        events.push_back(std::move(found));
    }
    for (auto& [pair, battle] : battles_)
        if (!battle.is_close) battle.frames = 0;
    std::erase_if(battles_,
                  [&](const auto& each) { return !each.second.is_close && !is_recent(each.second); });
    return events;
}

}
