#include "driving/standings/race_place.h"

#include "telemetry/frame/class_that_counts.h"

#include <algorithm>
#include <cmath>

namespace driving {

using telemetry::OpponentData;
using telemetry::SessionOpponents;

namespace {

constexpr float farthest_s = 60;

// Nobody races against a wreck, or drives in its dirty air.
std::optional<Neighbour> as_neighbour(const OpponentData* car) {
    if (!car) return std::nullopt;
    const float gap = std::fabs(*car->gap_to_player_seconds);
    return car->drives() && gap <= farthest_s ? std::optional(Neighbour{car->id, gap}) : std::nullopt;
}

const OpponentData* car_at(std::int32_t position, const RacePlace& place, const SessionOpponents& standings) {
    const auto car = std::ranges::find_if(standings.opponents, [&](const OpponentData& other) {
        return other.gap_to_player_seconds && place.of(other) == position;
    });
    return car != standings.opponents.end() ? &*car : nullptr;
}

bool is_rival(const OpponentData& car, const RacePlace& place) {
    return place.car_class.empty() || car.car_class == place.car_class;
}

// `side`: 1 ahead, -1 behind
float gap_to(int side, const OpponentData& car) {
    return car.gap_to_player_seconds.value_or(0) * static_cast<float>(side);
}

std::optional<Neighbour> nearest(int side, const RacePlace& place, const SessionOpponents& standings) {
    const OpponentData* nearest = nullptr;
    for (const OpponentData& car : standings.opponents)
        if (is_rival(car, place) && car.drives() && gap_to(side, car) > 0
            && (!nearest || gap_to(side, car) < gap_to(side, *nearest)))
            nearest = &car;
    return as_neighbour(nearest);
}

bool tells_gaps(const SessionOpponents& standings) {
    return std::ranges::any_of(standings.opponents,
                               [](const OpponentData& car) { return car.gap_to_player_seconds.has_value(); });
}

// Who holds the next place. A game may tell only the gap to him, or that he does when he has just been
// passed: then it is the nearest one on the road.
std::optional<Neighbour> neighbour(int side, const RacePlace& place, const SessionOpponents& standings) {
    if (place.position > 0 && place.position == (side > 0 ? 1 : place.field)) return std::nullopt;
    if (!tells_gaps(standings)) {
        const auto gap = side > 0 ? standings.gap_to_ahead : standings.gap_to_behind;
        return gap && *gap <= farthest_s ? std::optional(Neighbour{place.position - side, *gap})
                                         : std::nullopt;
    }
    const OpponentData* car = place.position > 0 ? car_at(place.position - side, place, standings) : nullptr;
    return car && gap_to(side, *car) >= 0 ? as_neighbour(car) : nearest(side, place, standings);
}

std::optional<Neighbour> ahead_on_road(const SessionOpponents& standings, std::optional<float> driven,
                                       std::optional<float> pace) {
    constexpr float same_lap_s = 30;
    std::optional<Neighbour> next;
    for (const OpponentData& car : standings.opponents) {
        if (!car.gap_to_player_seconds || !car.drives()) continue;
        float gap = *car.gap_to_player_seconds;
        if (std::fabs(gap) > same_lap_s && driven && pace)
            gap = std::remainder(car.lap_distance - *driven, 1.0F) * *pace;
        if (gap > 0 && gap <= farthest_s && (!next || gap < next->gap)) next = Neighbour{car.id, gap};
    }
    return next;
}

// A lapped car is near, too, where it is on the same piece of road, and so is one of another class.
bool is_alone(const SessionOpponents& standings, std::optional<float> driven, std::optional<float> pace) {
    constexpr float near_s = 5;
    return tells_gaps(standings) && std::ranges::none_of(standings.opponents, [&](const OpponentData& car) {
               if (!car.gap_to_player_seconds || !car.is_on_track()) return false;
               const float on_road_s =
                   driven && pace ? std::remainder(car.lap_distance - *driven, 1.0F) * *pace : near_s;
               return std::min(std::fabs(*car.gap_to_player_seconds), std::fabs(on_road_s)) < near_s;
           });
}

}

std::optional<std::int32_t> RacePlace::of(const OpponentData& car) const {
    if (!car_class.empty() && car.car_class != car_class) return std::nullopt;
    const auto position = car_class.empty() ? car.race_position : car.class_position;
    return position > 0 ? position : std::nullopt;
}

std::optional<LappingCar> lapping_car(const SessionOpponents& standings,
                                      const telemetry::TelemetryData& frame, std::optional<float> pace) {
    constexpr float just_behind_s = 3;
    std::optional<LappingCar> nearest;
    if (!pace || !frame.normalized_position) return nearest;
    for (const OpponentData& car : standings.opponents) {
        const float gap = std::remainder(*frame.normalized_position - car.lap_distance, 1.0F) * *pace;
        const bool is_ahead_in_race =
            car.lap_number > frame.lap_number
            || (car.race_position && *car.race_position < standings.player_position);
        if (car.is_active && car.is_on_track() && is_ahead_in_race && gap >= 0 && gap <= just_behind_s
            && (!nearest || gap < nearest->gap))
            nearest = {gap, car.race_position == 1};
    }
    return nearest;
}

bool tells_any_gap(const SessionOpponents& standings) {
    return standings.gap_to_ahead || standings.gap_to_behind || tells_gaps(standings);
}

RacePlace race_place(const SessionOpponents& standings, std::optional<float> driven,
                     std::optional<float> pace) {
    const std::int32_t* cars = standings.total_cars.if_told();
    RacePlace place{.position = standings.player_position,
                    .field = cars ? *cars : 0,
                    .car_class = class_that_counts(standings)};
    if (!place.car_class.empty()) {
        place.position = *standings.player_class_position;
        place.field = cars_in_class(standings, place.car_class);
    }
    place.ahead = neighbour(1, place, standings);
    place.behind = neighbour(-1, place, standings);
    place.next_behind = nearest(-1, place, standings);
    place.ahead_on_road = tells_gaps(standings) ? ahead_on_road(standings, driven, pace) : place.ahead;
    place.is_alone = is_alone(standings, driven, pace);
    if (place.position < 1) return place;
    if (place.position > 1) place.leader = as_neighbour(car_at(1, place, standings));
    // A game may hold back a change of place that may not last.
    if (place.car_class.empty()) place.position = standings.spoken_position.value_or(place.position);
    return place;
}

}
