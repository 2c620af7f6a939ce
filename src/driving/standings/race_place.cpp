#include "driving/standings/race_place.h"

#include "telemetry/frame/class_that_counts.h"

#include <algorithm>
#include <cmath>

namespace driving {

using telemetry::CarLocation;
using telemetry::OpponentData;
using telemetry::SessionOpponents;

namespace {

std::optional<Neighbour> as_neighbour(const OpponentData* car) {
    constexpr float farthest_s = 60;
    if (!car) return std::nullopt;
    const float gap = std::fabs(*car->gap_to_player_seconds);
    const bool is_on_track = car->pit_status.value_or(CarLocation::OnTrack) == CarLocation::OnTrack;
    return is_on_track && gap <= farthest_s ? std::optional(Neighbour{car->id, gap}) : std::nullopt;
}

const OpponentData* car_at(std::int32_t position, const RacePlace& place, const SessionOpponents& standings) {
    const auto car = std::ranges::find_if(standings.opponents, [&](const OpponentData& other) {
        return other.gap_to_player_seconds && place.of(other) == position;
    });
    return car != standings.opponents.end() ? &*car : nullptr;
}

// `side`: 1 ahead, -1 behind. Where the standings have no such car, it is the nearest one on the road.
std::optional<Neighbour> neighbour(int side, const RacePlace& place, const SessionOpponents& standings) {
    if (place.position > 0 && place.position == (side > 0 ? 1 : place.field)) return std::nullopt;
    if (const OpponentData* car =
            place.position > 0 ? car_at(place.position - side, place, standings) : nullptr)
        return as_neighbour(car);
    const auto gap = [&](const OpponentData& car) {
        return car.gap_to_player_seconds.value_or(0) * static_cast<float>(side);
    };
    const OpponentData* nearest = nullptr;
    for (const OpponentData& car : standings.opponents) {
        const bool is_rival = place.car_class.empty() || car.car_class == place.car_class;
        if (is_rival && gap(car) > 0 && (!nearest || gap(car) < gap(*nearest))) nearest = &car;
    }
    return as_neighbour(nearest);
}

}

std::optional<std::int32_t> RacePlace::of(const OpponentData& car) const {
    if (!car_class.empty() && car.car_class != car_class) return std::nullopt;
    const auto position = car_class.empty() ? car.race_position : car.class_position;
    return position > 0 ? position : std::nullopt;
}

RacePlace race_place(const SessionOpponents& standings) {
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
    if (place.position < 1) return place;
    if (place.position > 1) place.leader = as_neighbour(car_at(1, place, standings));
    // A game may hold back a change of place that may not last.
    if (place.car_class.empty()) place.position = standings.spoken_position.value_or(place.position);
    return place;
}

}
