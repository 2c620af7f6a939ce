/*
 * Builds up what a session has shown of its cars from the records of the broadcasting connection.
 * SessionCars::begin_if_new has to see the session first, since it empties the table when a new
 * one starts; merge then files the records and passes lap count, position, location and speed on
 * to the car's CarLapState and AccPitStopCounter. Both compare each call with what earlier ones
 * left behind, so records must reach them in order. The functions at the end only read the tables.
 */
#include "telemetry/acc/car_list.h"

#include "names/acc_car_models.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>

namespace telemetry::acc {

using broadcasting::Location;

// The result is added to the game's count. If laps go 4 -> 5 while the position goes 0.97 -> 0.98,
// the count came early and -1 holds it at 4 until the position wraps. If the position goes 0.99 ->
// 0.01 while laps stay at 4, the count is late and +1 shows 5 until the game counts too.
std::int32_t CarLapState::next_correction(const Before& before, const Before& now) const {
    constexpr float halfway = 0.5F, before_line = 0.9F;
    const bool was_before_line = before.spline_position > before_line;
    if (now.laps != before.laps) {
        const bool is_early = now.laps > before.laps && correction_ <= 0 && was_before_line
                              && now.spline_position > before_line;
        return is_early ? before.laps - now.laps : 0;
    }
    const bool is_first_half = now.spline_position < halfway;
    const bool is_second_half = now.spline_position > halfway;
    // The line has been crossed, or the game never counted the crossing.
    if ((is_first_half && correction_ < 0) || (is_second_half && correction_ > 0)) return 0;
    return is_first_half && was_before_line ? 1 : correction_;
}

// On the first call the record is compared with itself, which leaves the correction at 0. The sum
// is made in int and clamped, so neither 0 - 1 nor 65535 + 1 wraps around.
std::uint16_t CarLapState::corrected(std::uint16_t laps, float spline_position) {
    const Before now{laps, spline_position};
    correction_ = next_correction(before_.value_or(now), now);
    before_ = now;
    return static_cast<std::uint16_t>(std::clamp(laps + correction_, 0, UINT16_MAX));
}

std::uint8_t AccPitStopCounter::update(Location location, std::uint16_t speed) {
    constexpr std::uint16_t standing = 5;  // km/h
    const bool was_known = std::exchange(is_known_, true);
    // Outside the pit lane the flag is cleared for the next visit. A car first seen in the pit
    // lane starts with the flag set, so that visit adds nothing. Otherwise a visit counts once, at
    // the first record at 5 km/h or less, however often the car then moves and halts.
    if (location != Location::pit_lane || !was_known) {
        is_counted_ = location == Location::pit_lane;
    } else if (!is_counted_ && speed <= standing) {
        is_counted_ = true;
        if (stops_ < UINT8_MAX) ++stops_;
    }
    return stops_;
}

std::string SessionCar::driver_name() const {
    const broadcasting::Driver* driver = entry ? entry->driver(driver_index) : nullptr;
    return driver ? driver->full_name() : "";
}

void SessionCar::enter(const broadcasting::EntryListCar& listed) {
    // The class depends on the model alone, so it is looked up only when that changes. The entry
    // itself is replaced each time.
    if (!entry || entry->car_model != listed.car_model) {
        const auto model = names::acc_car_model_key(listed.car_model);
        car_class = model ? names::acc_car_class(*model) : std::nullopt;
    }
    entry = listed;
}

bool SessionCars::begin_if_new(const broadcasting::RealtimeUpdate& session) {
    // The first session ever heard is not reported as new, for there is nothing to forget. Within
    // the same index, a session clock that has begun anew also counts as a new session.
    const bool is_new = session_
                        && (session_->index != session.session_index
                            || broadcasting::has_begun_anew(session_->time, session.session_time));
    if (is_new) cars_.clear();
    session_ = {session.session_index, session.session_time, session.session_type, session.session_phase};
    return is_new;
}

// The game counts as many laps before a race's first crossing of the line as behind it, and moves the car of
// who gives up to its box, which at many tracks is the end of the lap.
bool SessionCars::has_lap_before_it(const SessionCar& before, const broadcasting::Car& now) const {
    constexpr std::chrono::seconds a_moment{1};
    constexpr float farthest_drive = 0.05F, halfway = 0.5F;
    if (!session_ || session_->type != session_type::race) return false;
    if (session_->phase < session_phase::running) return true;
    // A car on track in the first half of the lap has driven there, which ends the state.
    // Otherwise it lasts, or begins with a jump into the pit lane: from 0.30 to 0.95 within a
    // second is farther than a car can drive, as even 0.05 of a 5 km lap is 250 m.
    if (now.location == Location::on_track && now.spline_position < halfway) return false;
    const bool was_taken_there = session_->phase == session_phase::running
                                 && now.location == Location::pit_lane && before.last_heard > 0
                                 && now.arrived - before.arrived <= a_moment
                                 && now.spline_position - before.spline_position > farthest_drive;
    return before.has_lap_before_it || was_taken_there;
}

void SessionCars::merge(const std::vector<const broadcasting::Car*>& active,
                        const CarTable<broadcasting::EntryListCar>& entries) {
    // A car that leaves the server falls silent, and the others go on.
    constexpr std::chrono::seconds longest_silence{2};
    for (SessionCar& car : cars_) car.is_active = false;
    Instant newest;
    for (const broadcasting::Car* heard : active) newest = std::max(newest, heard->arrived);
    for (const broadcasting::Car* heard : active) {
        // Silence is measured against the newest record, not the clock, so a pause of the whole
        // connection makes no car inactive.
        if (newest - heard->arrived > longest_silence) continue;
        SessionCar& car = cars_[heard->car_index];
        car.is_active = true;
        // A car without an entry goes on even with an old record, so that an entry that arrives
        // later is still taken up.
        if (car.entry && car.arrived == heard->arrived) continue;  // nothing new of it
        // Needs the previous position and arrival time, so it must come before the new record is
        // copied over them.
        car.has_lap_before_it = has_lap_before_it(car, *heard);
        // last_heard is 0 only before the car's first record, so this is decided once and has to
        // precede the next line.
        if (car.last_heard == 0) car.is_seen_late = heard->laps > 0;
        car.last_heard = ++heard_;
        // Only the broadcast part is overwritten; what we count ourselves stays. It also sets
        // car_index, which CarTable needs to find the car again after an erasure.
        static_cast<broadcasting::Car&>(car) = *heard;
        // Crossing the line at the start of a race ends no lap.
        const std::uint16_t laps = car.lap_state.corrected(heard->laps, heard->spline_position);
        if (heard->laps > 0) car.laps = laps;
        car.pit_stops = car.pit_stop_counter.update(heard->location, heard->speed);
        if (const auto* entry = entries.find(heard->car_index)) car.enter(*entry);
    }
    for (SessionCar& car : cars_)
        if (!car.is_active) car.lap_state = {};
    if (cars_.size() > most_cars) forget_longest_gone();
}

// Needs at least most_cars cars, or oldest_kept would lie before the start of the list. With 203
// cars it is element 3: nth_element puts the fourth lowest number there, and the three cars below
// it go. No two cars share a number, so exactly 200 stay.
void SessionCars::forget_longest_gone() {
    std::vector<std::uint64_t> heard;
    for (const SessionCar& car : cars_) heard.push_back(car.last_heard);
    const auto oldest_kept = heard.end() - most_cars;
    std::ranges::nth_element(heard, oldest_kept);
    cars_.erase_if([&](const SessionCar& car) { return car.last_heard < *oldest_kept; });
}

std::vector<std::uint16_t> unknown_car_indices(const std::vector<const broadcasting::Car*>& cars,
                                               const CarTable<broadcasting::EntryListCar>& entries) {
    std::vector<std::uint16_t> unknown;
    for (const broadcasting::Car* car : cars)
        if (!entries.find(car->car_index)) unknown.push_back(car->car_index);
    return unknown;
}

std::optional<std::int32_t> fastest_valid_car_lap(const CarTable<SessionCar>& cars) {
    std::optional<std::int32_t> fastest;
    for (const SessionCar& car : cars)
        for (const std::int32_t time : {car.best_session_lap.time_ms, car.last_lap.time_ms})
            if (broadcasting::is_lap_time(time)) fastest = std::min(time, fastest.value_or(time));
    return fastest;
}

}
