#include "broadcast/commentary/stewards.h"

#include "base/text.h"

#include <algorithm>

namespace commentary {
namespace {

// None for a warning, and for what other stations may send one day
std::optional<PenaltyCode> code_of(std::string_view command) {
    if (command == "drive_through") return PenaltyCode::drive_through;
    if (command == "stop_go_10") return PenaltyCode::stop_go_10;
    if (command == "stop_go_20") return PenaltyCode::stop_go_20;
    if (command == "stop_go_30") return PenaltyCode::stop_go_30;
    if (command == "disqualified") return PenaltyCode::disqualified;
    return command.starts_with("time_") ? std::optional(PenaltyCode::time) : std::nullopt;
}

std::string_view bare_number(std::string_view race_number) {
    race_number = trim(race_number);
    return race_number.starts_with('#') ? race_number.substr(1) : race_number;
}

}

void Stewards::penalty_published(const broadcast::PenaltyEvent& penalty) {
    constexpr std::size_t most = 200;
    if (std::ranges::count(known_ids_, penalty.id) > 0) return;
    known_ids_.push_back(penalty.id);
    if (known_ids_.size() > most) known_ids_.pop_front();
    if (const auto code = code_of(penalty.command))
        new_.push_back({std::string(bare_number(penalty.race_number)), *code});
}

void Stewards::penalties_polled(const broadcast::PollResponse& answer) {
    constexpr std::int64_t news_for_ms = 10'000;
    const std::int64_t news_since = std::max<std::int64_t>(answer.server_ts_ms, 0) - news_for_ms;
    for (const broadcast::PenaltyEvent& penalty : answer.penalties)
        if (penalty.ts_ms >= news_since) penalty_published(penalty);
}

void Stewards::step(const RaceFacts& facts) {
    for (const New& penalty : std::exchange(new_, {})) {
        const std::vector<overlays::Car>& cars = facts.field.cars;
        const auto car = std::ranges::find(cars, penalty.race_number, &overlays::Car::car_number);
        // Some games give one number to several cars: nobody knows whom it is about.
        const bool is_the_only_one =
            std::ranges::count(cars, penalty.race_number, &overlays::Car::car_number) == 1;
        if (is_the_only_one && car_index(*car)) give(*car, penalty.code);
    }

    const auto& finished = facts.memory.session.finish.finished();
    std::erase_if(penalties_, [&](Penalty& penalty) {
        const overlays::Car* car = find_car(facts.field, penalty.car);
        if (!car || penalty.code >= PenaltyCode::time) return false;
        // Behind the flag everybody drives into the pits.
        if (std::ranges::count(finished, car->id, &overlays::Car::id) > 0) return false;
        const bool on_track = overlays::is_on_track(*car);
        // Of a car that is in the pits already, the next visit counts.
        penalty.being_served |= !on_track && penalty.seen_on_track;
        penalty.seen_on_track |= on_track;
        return on_track && penalty.being_served;
    });
}

bool Stewards::has_disqualified(const overlays::Car& car) const {
    const auto index = car_index(car);
    return index && has_disqualified(*index);
}

bool Stewards::may_lose_places(std::uint16_t car) const {
    return time_added_.contains(car) || std::ranges::any_of(penalties_, [&](const Penalty& penalty) {
               return penalty.car == car && penalty.code < PenaltyCode::time && !penalty.being_served;
           });
}

void Stewards::new_session() {
    penalties_.clear();
    disqualified_.clear();
    time_added_.clear();
}

void Stewards::give(const overlays::Car& car, PenaltyCode code) {
    const std::uint16_t index = *car_index(car);
    if (code == PenaltyCode::disqualified) disqualified_.insert(index);
    if (code == PenaltyCode::time) time_added_.insert(index);
    const auto standing = std::ranges::find(penalties_, index, &Penalty::car);
    const Penalty given{.driver = car.name, .car = index, .code = code};
    if (standing == penalties_.end())
        penalties_.push_back(given);
    else if (code != PenaltyCode::time)
        *standing = given;
}

void Stewards::time_penalties_told() {
    std::erase_if(penalties_, [](const Penalty& penalty) { return penalty.code == PenaltyCode::time; });
}

}
