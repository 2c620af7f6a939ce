/*
 * Keeps the penalties from race control and works out who is disqualified, has time added or may
 * still lose places. Published penalties wait in new_ and older polled ones in lasting_, until
 * step() matches them to cars in the field. The order within step() matters: new penalties are
 * given, withdrawn ones removed, lasting ones applied anew, the game's own disqualifications
 * added, and served stops dropped last. penalties_ holds at most one entry for a car.
 */
#include "broadcast/commentary/stewards.h"

#include "base/numbers.h"
#include "base/text.h"

#include <algorithm>
#include <utility>

namespace commentary {
namespace {

// None for a warning, and for what other stations may send one day
std::optional<PenaltyCode> code_of(std::string_view command) {
    if (command == "drive_through") return PenaltyCode::drive_through;
    if (command == "stop_go_10") return PenaltyCode::stop_go_10;
    if (command == "stop_go_20") return PenaltyCode::stop_go_20;
    if (command == "stop_go_30") return PenaltyCode::stop_go_30;
    if (command == "disqualified") return PenaltyCode::disqualified;
    // What follows "time_" is not read, so how much time is added stays unknown here.
    return command.starts_with("time_") ? std::optional(PenaltyCode::time) : std::nullopt;
}

// No stop serves it. Race control decides when it has seen the pictures, often with the next race on its
// grid: there it is still a verdict on the one before.
bool is_verdict(PenaltyCode code) { return code >= PenaltyCode::time; }

// Begins the id of what takes a penalty back; the penalty's own follows.
constexpr std::string_view withdrawal_of = "withdrawn-";

// " #44 " becomes "44". The result is only a view, so callers copy it before they keep it.
std::string_view bare_number(std::string_view race_number) {
    race_number = trim(race_number);
    return race_number.starts_with('#') ? race_number.substr(1) : race_number;
}

// Where a game tells no numbers, or gives one to several cars, the stewards send the driver's name instead.
const overlays::Car* only_car_with(const overlays::Field& field, const std::string& race_number) {
    const auto is_meant = [&](const overlays::Car& car) {
        return !race_number.empty() && (car.car_number == race_number || car.name == race_number);
    };
    const auto car = std::ranges::find_if(field.cars, is_meant);
    // Two cars with the number 7 give none, rather than the first. The count also guards the
    // dereference below: without a match it is 0, and car is the end.
    const bool is_the_only_one = std::ranges::count_if(field.cars, is_meant) == 1;
    return is_the_only_one && car_index(*car) ? &*car : nullptr;
}

}

void Stewards::penalty_published(const broadcast::PenaltyEvent& penalty) {
    constexpr std::size_t most = 200;
    // A poll may bring what was published already, so a known id does nothing. Only the latest 200
    // are remembered.
    if (std::ranges::count(known_ids_, penalty.id) > 0) return;
    known_ids_.push_back(penalty.id);
    if (known_ids_.size() > most) known_ids_.pop_front();
    // "withdrawn-17" puts 17 into withdrawn_, which is consulted in each step. So a withdrawal
    // works even if it arrives before its penalty.
    if (penalty.id.starts_with(withdrawal_of))
        withdrawn_.insert(penalty.id.substr(withdrawal_of.size()));
    else if (const auto code = code_of(penalty.command))
        new_.push_back({penalty.id, std::string(bare_number(penalty.race_number)), *code});
}

void Stewards::penalties_polled(const broadcast::PollResponse& answer, Instant now) {
    constexpr std::chrono::milliseconds news_for{10'000};
    for (const broadcast::PenaltyEvent& penalty : answer.penalties) {
        // Both stamps come with the answer, and our clock only places the difference: server_ts_ms
        // 50000 and ts_ms 20000 make an age of 30 s, so it was given 30 s before now.
        const std::chrono::milliseconds age{saturated<std::int32_t>(static_cast<double>(answer.server_ts_ms)
                                                                    - static_cast<double>(penalty.ts_ms))};
        // Up to 10 s old it is treated as just published. Later, a verdict is kept even if its id
        // is known, because step() may have dropped it for want of a car; a stop only if unknown,
        // lest a served one return. A warning has no code, which compares below every other, so it
        // falls through both tests.
        const auto code = code_of(penalty.command);
        if (age <= news_for || penalty.id.starts_with(withdrawal_of))
            penalty_published(penalty);
        else if (code >= PenaltyCode::time || (code && std::ranges::count(known_ids_, penalty.id) == 0))
            lasting_.try_emplace(penalty.id, std::string(bare_number(penalty.race_number)), *code, now - age);
    }
}

void Stewards::apply_lasting(const RaceFacts& facts) {
    // A stop that is older when it is first matched to a car may have been served unseen, and is
    // left out.
    constexpr std::chrono::minutes hardly_served{3};
    // Without a clock it counts when it is given.
    const std::chrono::duration<float, std::milli> session_age{facts.session_age_ms.value_or(1)};
    for (auto& [id, penalty] : lasting_) {
        // Verdicts up to the last tick on a grid belong to the race before. In a session 600 s
        // old, whatever was given 600 s ago or earlier is passed over too. With no session age the
        // limit is 1 ms, which a verdict stored in this same step still meets.
        const bool is_on_race_before = is_verdict(penalty.code) && penalty.given_at <= on_grid_;
        if (is_on_race_before || penalty.given_at < since_ || facts.at - penalty.given_at >= session_age)
            continue;
        const overlays::Car* car = only_car_with(facts.field, penalty.race_number);
        if (!car) continue;
        // The former value is empty only the first time, so a stop is taken over once at most. The
        // sets below may be given the same car in each step.
        const bool is_first_sight = !std::exchange(penalty.car, car_index(*car));
        if (penalty.code == PenaltyCode::time)
            time_added_.insert(*car_index(*car));
        else if (penalty.code == PenaltyCode::disqualified)
            disqualified_.insert(*car_index(*car));
        else if (is_first_sight && facts.at - penalty.given_at < hardly_served)
            take_over(*car, id, penalty.code);
    }
}

// Whatever else he was given is applied anew.
void Stewards::take_back_withdrawn() {
    std::erase_if(lasting_, [&](const auto& each) {
        const auto& [id, penalty] = each;
        if (!withdrawn_.contains(id)) return false;
        // An entry that was never matched to a car has not reached the sets, so nothing has to be
        // undone.
        if (penalty.car) {
            (penalty.code == PenaltyCode::time ? time_added_ : disqualified_).erase(*penalty.car);
            withdrawn_from_.insert(*penalty.car);
        }
        return true;
    });
    // A published verdict stands in both lists, so both have to be searched.
    std::erase_if(penalties_, [&](const Penalty& penalty) {
        if (!withdrawn_.contains(penalty.id)) return false;
        withdrawn_from_.insert(penalty.car);
        return true;
    });
    // A car that still has another matched penalty in lasting_ is not free, and leaves
    // withdrawn_from_ again.
    for (const auto& [id, penalty] : lasting_)  // by the other steward
        if (penalty.car) withdrawn_from_.erase(*penalty.car);
}

// Behind the flag his place would be kept for him. What happened in the session before is still listed.
void Stewards::follow_game(const RaceFacts& facts) {
    // The event is recorded before is_race() is asked. One first seen outside a race is thus known
    // already, and can't disqualify anybody when it is still listed in the race.
    for (const telemetry::BroadcastEvent& event : facts.frame.broadcast_events)
        if (event.is_disqualification && games_verdicts_.emplace(event.time_ms, event.car_index).second
            && facts.is_race() && std::in_range<std::uint16_t>(event.car_index))
            disqualified_.insert(static_cast<std::uint16_t>(event.car_index));
}

void Stewards::step(const RaceFacts& facts) {
    using telemetry::session_phase::running;
    // An absent phase counts as running, hence not as the grid.
    const bool is_on_grid = facts.is_race() && facts.phase.value_or(running) < running;
    if (is_on_grid) on_grid_ = facts.at;
    // new_ is emptied first, so each penalty has one try here: without a single matching car, or
    // as a verdict on the grid, it is dropped.
    for (const New& penalty : std::exchange(new_, {})) {
        const overlays::Car* car = only_car_with(facts.field, penalty.race_number);
        if (!car || (is_on_grid && is_verdict(penalty.code))) continue;
        give(*car, penalty);
        // apply_lasting() fills the sets from lasting_, so without this entry has_disqualified()
        // would not learn of the stewards' verdict.
        if (is_verdict(penalty.code))
            lasting_.try_emplace(penalty.id, penalty.race_number, penalty.code, facts.at);
    }
    take_back_withdrawn();
    apply_lasting(facts);
    follow_game(facts);

    const auto& finished = facts.memory.session.finish.finished();
    std::erase_if(penalties_, [&](Penalty& penalty) {
        const overlays::Car* car = find_car(facts.field, penalty.car);
        // A car missing from the field keeps its penalty, and a verdict is not served by a visit
        // to the pits.
        if (!car || penalty.code >= PenaltyCode::time) return false;
        // Behind the flag everybody drives into the pits.
        if (std::ranges::count(finished, car->id, &overlays::Car::id) > 0) return false;
        // Seen on the track, then in the pits, then on the track again: that is a served stop, and
        // the entry goes. A car penalized in the pits has not been seen on the track yet, so
        // driving out leaves the penalty standing.
        const bool on_track = car->is_on_track();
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
    // Added time counts until it is withdrawn or the session changes, a stop only until the car
    // comes in for it. A disqualification is not counted here.
    return time_added_.contains(car) || std::ranges::any_of(penalties_, [&](const Penalty& penalty) {
               return penalty.car == car && penalty.code < PenaltyCode::time && !penalty.being_served;
           });
}

void Stewards::new_session(bool was_joined) {
    // In a joined session the next step() refills the emptied sets from lasting_. games_verdicts_
    // stays in either case, as the game still lists the old events.
    if (!was_joined) lasting_.clear();
    penalties_.clear();
    disqualified_.clear();
    time_added_.clear();
    withdrawn_from_.clear();
}

void Stewards::give(const overlays::Car& car, const New& penalty) {
    // The car must come from only_car_with(), which refuses those without an index.
    const std::uint16_t index = *car_index(car);
    const auto standing = std::ranges::find(penalties_, index, &Penalty::car);
    const Penalty given{.id = penalty.id, .driver = car.name, .car = index, .code = penalty.code};
    // A stop or a disqualification replaces what stands. Added time is entered only where nothing
    // does, so it can't push out a stop that is still to be served.
    if (standing == penalties_.end())
        penalties_.push_back(given);
    else if (penalty.code != PenaltyCode::time)
        *standing = given;
}

void Stewards::take_over(const overlays::Car& car, const std::string& id, PenaltyCode code) {
    const std::uint16_t index = *car_index(car);
    // Unlike give(), this yields to whatever stands already.
    if (std::ranges::count(penalties_, index, &Penalty::car) == 0)
        penalties_.push_back({.id = id, .driver = car.name, .car = index, .code = code, .is_news = false});
}

void Stewards::news_told() {
    withdrawn_from_.clear();
    // Once told, added time needs no entry here, for time_added_ still holds the car. Stops stay
    // until served.
    std::erase_if(penalties_, [](const Penalty& penalty) { return penalty.code == PenaltyCode::time; });
}

}
