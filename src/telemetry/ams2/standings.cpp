/*
 * Fills in the other cars, their places in class and the gaps between them. fill() first lists the
 * cars that take part and feeds their progress to the tracker, then finds the yardstick lap, then
 * describes each opponent, and last works out the gaps of the viewed car. Gaps come from the
 * tracker where it has them and otherwise from distance times the fastest lap. Tracker and
 * smoother carry over from frame to frame, so fill() has to be called with a running clock and
 * reset() between sessions.
 */
#include "telemetry/ams2/standings.h"

#include "telemetry/shared/units.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace telemetry::ams2 {
namespace {

// An unknown mode gives no location rather than a guess.
std::optional<CarLocation> location_of(Count pit_mode) {
    switch (pit_mode) {
        case no_pit: return CarLocation::OnTrack;
        case driving_in: return CarLocation::PitEntry;
        case in_pit:
        case in_garage: return CarLocation::InPitBox;
        case driving_out:
        case leaving_garage: return CarLocation::PitExit;
        default: return std::nullopt;
    }
}

// Places are over all classes.
void fill_classes(SessionOpponents& standings, const std::string& own) {
    // Counts the cars of the class with a better overall place and adds one. With class cars at 2
    // and 7 and the viewed car of that class at 4, the car at 7 has two ahead of it and is third.
    // The viewed car is not among the opponents, so it is counted separately.
    const auto place = [&](const std::optional<std::string>& of_class, std::int32_t position) {
        const auto is_ahead = [&](const OpponentData& car) {
            return car.car_class == of_class && car.race_position < position;
        };
        const bool own_is_ahead = own == of_class && standings.player_position < position;
        return static_cast<std::int32_t>(std::ranges::count_if(standings.opponents, is_ahead)) + own_is_ahead
               + 1;
    };
    for (OpponentData& car : standings.opponents)
        if (car.car_class) car.class_position = place(car.car_class, *car.race_position);
    // Without a class or a place of its own, the viewed car's class fields stay unset.
    if (own.empty() || standings.player_position < 1) return;
    standings.player_car_class = own;
    standings.player_class_position = place(own, standings.player_position);
}

}

// Without numbers, names are all that tells two drivers apart: the second one is "Ann Lee (2)".
std::string Standings::own_name(const std::string& name, const std::vector<Car>& others) {
    std::string own = name;
    // Tries (2), (3) and so on until no car listed so far has the name, so a third Ann Lee becomes
    // "Ann Lee (3)". The suffix depends on the order of the list. Empty names stay empty, even
    // when several cars have none.
    for (int count = 2; !name.empty() && std::ranges::find(others, own, &Car::name) != others.end(); ++count)
        own = fmt::format("{} ({})", name, count);
    return own;
}

// The gap to the player is positive for a car further on: at 5.25 laps against 5.0, with a fastest
// lap of 80 s, it is 20 s. It stays empty while nobody has set a lap.
OpponentData Standings::opponent(const Car& car, const Car& viewed, Fields page) const {
    const std::size_t i = car.index;
    OpponentData opponent{.id = car.id(),
                          .name = car.name,
                          .lap_number = within_32_bits(car.entry[participant::lap]),
                          .lap_distance = car.lap_fraction,
                          .is_active = true,
                          .race_position = within_32_bits(car.entry[participant::race_position]),
                          .world_position = car.entry.as_published(participant::position),
                          .heading = page[page::orientations][i][0],
                          .speed = page[page::speeds][i] * kmh_of_ms,
                          .last_lap_time_ms = driven_milliseconds(page[page::last_laps][i]),
                          .best_lap_time_ms = driven_milliseconds(page[page::fastest_laps][i]),
                          .pit_status = location_of(page[page::pit_modes][i]),
                          .current_sector = car.entry[participant::sector],
                          .lap_valid = page[page::laps_are_invalid][i] == 0,
                          .gap_to_player_seconds = seconds_of(car.laps() - viewed.laps()),
                          .has_finished = page[page::race_states][i] == finished};
    if (std::string name = class_of(page, i); !name.empty()) opponent.car_class = std::move(name);
    if (std::string model = page.row(page::car_names, i)[Utf8Text{0, 64}]; !model.empty())
        opponent.car_model = std::move(model);
    return opponent;
}

// The fastest lap is a yardstick for who has not passed the same point yet. There is none on the first lap.
void Standings::take_lap_time(const std::vector<Car>& cars, const PerCar<float>& fastest_laps) {
    // Found anew for each frame from the cars that take part. Times of 0 or less mean no lap and
    // are passed over.
    lap_time_.reset();
    for (const Car& car : cars)
        if (const float lap = fastest_laps[car.index]; lap > 0)
            lap_time_ = std::min(lap, lap_time_.value_or(lap));
}

std::optional<float> Standings::seconds_of(double laps) const {
    return lap_time_ ? std::optional(static_cast<float>(laps) * *lap_time_) : std::nullopt;
}

// By when both came past the same point; else by the distance between them, when that says anything.
std::optional<float> Standings::gap(const Car* behind, const Car* ahead, double clock) const {
    if (!behind || !ahead) return std::nullopt;
    // Below 0 the one ahead came past later: he has overtaken since, on the road or in the pits.
    const auto measured = tracker_.gap(behind->id(), ahead->id(), clock);
    // An empty result compares as less than 0 and so falls through to the distance as well.
    if (measured >= 0.0F) return measured;
    // Across the line the fractions mislead: 0.98 on lap 4 and 0.02 on lap 5 are 0.04 of a lap
    // apart, but differ by 0.96.
    if (behind->entry[participant::lap] != ahead->entry[participant::lap]) return std::nullopt;
    return seconds_of(std::fabs(behind->lap_fraction - ahead->lap_fraction));
}

std::optional<std::int32_t> Standings::gap_to_front(const Car& car, const Car* front, Fields page,
                                                    double clock) const {
    const auto is_in_pits = [&](const Car& each) { return page[page::pit_modes][each.index] != no_pit; };
    // In the pits a car's time to the one in front says nothing about the race, so there is no gap
    // if either of the two is there.
    if (!front || is_in_pits(car) || is_in_pits(*front)) return std::nullopt;
    return tracker_.gap_to_front_ms(car.id(), front->id(), clock);
}

std::optional<std::int32_t> Standings::delta_to_leader(const Car& car, const Car* leader, double clock,
                                                       Instant now) {
    // The smoother is told even when there is no value, so that it hears of the car in each frame.
    if (!leader) return smoother_.car_delta(car.id(), std::nullopt, now);
    // Compared by index and not by address, because the viewed car is a separate copy of its entry
    // in the list.
    if (leader->index == car.index) return smoother_.car_delta(car.id(), 0, now);
    const auto estimate = seconds_of(leader->laps() - car.laps());
    // The estimate goes along as a check on the measured gap, and takes its place when the tracker
    // gives none. With no yardstick lap yet, the check value is 0.
    auto behind = tracker_.gap_checked(car.id(), leader->id(), estimate.value_or(0), clock);
    if (!behind) behind = estimate;
    return smoother_.car_delta(car.id(), behind ? std::optional(whole_milliseconds(*behind)) : std::nullopt,
                               now);
}

void Standings::fill(TelemetryData& frame, Fields page, Instant now) {
    const double clock = frame.timestamp;
    // At least 1, so that a track length of 0 does not lead to a division by zero.
    const float length = std::max(page[page::track_length], 1.0F);
    // The game's count is held within the page's array before it is used as a bound.
    const auto count = static_cast<std::size_t>(std::clamp(page[page::cars], 0, static_cast<int>(most_cars)));
    std::vector<Car> cars;
    for (std::size_t i = 0; i < count; ++i) {
        if (!takes_part(page, i)) continue;
        const Fields entry = page.row(page::participants, i);
        cars.push_back({i, entry, std::clamp(entry[participant::lap_distance] / length, 0.0F, 1.0F),
                        own_name(entry[participant::name], cars)});
        if (entry[participant::lap_distance] != 0)  // or he has not come to the line of a race yet
            tracker_.update(cars.back().id(), cars.back().lap_fraction,
                            static_cast<std::uint16_t>(entry[participant::lap]), clock);
    }
    // Has to come before the loop over the opponents, since seconds_of() depends on it.
    take_lap_time(cars, page[page::fastest_laps]);
    // Returns a pointer into cars, which holds because the list no longer grows from here on. No
    // car at that place gives null, and the gap functions accept that.
    const auto at = [&](std::int64_t position) -> const Car* {
        const auto car = std::ranges::find_if(
            cars, [&](const Car& each) { return each.entry[participant::race_position] == position; });
        return car == cars.end() ? nullptr : &*car;
    };
    const std::size_t index = viewed_car(page);
    const Fields entry = page.row(page::participants, index);
    const auto listed = std::ranges::find(cars, index, &Car::index);
    // The viewed car may not be in the list, so it gets a Car of its own, placed by the frame's
    // distance. If it is listed, it keeps the name that was made unique there.
    const Car viewed{index, entry, std::clamp(frame.distance / length, 0.0F, 1.0F),
                     listed == cars.end() ? entry[participant::name] : listed->name};
    const std::int64_t position = viewed.entry[participant::race_position];

    SessionOpponents& standings = frame.opponents;
    const Car* leader = at(1);
    for (const Car& car : cars) {
        if (car.index == index) continue;
        standings.opponents.push_back(opponent(car, viewed, page));
        standings.opponents.back().delta_to_leader_ms = delta_to_leader(car, leader, clock, now);
        // The place is widened before 1 is taken off, so that 0 gives -1 and cannot wrap round to
        // a huge number.
        standings.opponents.back().gap_to_front_ms =
            gap_to_front(car, at(std::int64_t{car.entry[participant::race_position]} - 1), page, clock);
    }
    standings.focused_car_id = viewed.id();
    standings.player_name = viewed.name;
    standings.player_best_lap_time_ms = driven_milliseconds(page[page::fastest_laps][index]);
    standings.player_position = within_32_bits(position);
    // Needs the opponents and player_position filled in above.
    fill_classes(standings, class_of(page, index));
    // The viewed car was left out of the opponents and is added here.
    standings.total_cars = static_cast<std::int32_t>(standings.opponents.size()) + 1;

    const Car *ahead = position > 1 ? at(position - 1) : nullptr, *behind = at(position + 1);
    frame.unsmoothed_gap_to_ahead = gap(&viewed, ahead, clock);
    frame.unsmoothed_gap_to_behind = gap(behind, &viewed, clock);
    standings.gap_to_ahead = smoother_.gap_ahead(ahead, frame.unsmoothed_gap_to_ahead, now);
    standings.gap_to_behind = smoother_.gap_behind(behind, frame.unsmoothed_gap_to_behind, now);
    // Without a place of its own the viewed car gets no gap to the leader, and the smoother is not
    // asked.
    const auto to_leader = position > 0 ? delta_to_leader(viewed, leader, clock, now) : std::nullopt;
    if (to_leader) standings.gap_to_leader = static_cast<float>(*to_leader) / 1000;
}

}
