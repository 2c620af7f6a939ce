#include "driving/standings/race_place.h"

#include <algorithm>
#include <cmath>

namespace driving {

using telemetry::CarLocation;
using telemetry::OpponentData;
using telemetry::SessionOpponents;

namespace {

// Empty unless cars of another class are about.
std::string class_that_counts(const SessionOpponents& standings) {
    const std::string own = standings.player_car_class.value_or("");
    if (own.empty() || standings.player_class_position.value_or(0) < 1) return {};
    const bool others = std::ranges::any_of(standings.opponents, [&](const OpponentData& car) {
        return !car.car_class.value_or("").empty() && car.car_class != own;
    });
    return others ? own : std::string();
}

std::optional<Neighbour> neighbour_at(std::int32_t position, const RacePlace& place,
                                      const SessionOpponents& standings) {
    constexpr float farthest_s = 60;
    const auto car = std::ranges::find_if(
        standings.opponents, [&](const OpponentData& other) { return place.of(other) == position; });
    if (car == standings.opponents.end() || !car->gap_to_player_seconds) return std::nullopt;
    const float gap = std::fabs(*car->gap_to_player_seconds);
    const bool is_on_track = car->pit_status.value_or(CarLocation::OnTrack) == CarLocation::OnTrack;
    return is_on_track && gap <= farthest_s ? std::optional(Neighbour{car->id, gap}) : std::nullopt;
}

}

std::optional<std::int32_t> RacePlace::of(const OpponentData& car) const {
    if (!car_class.empty() && car.car_class != car_class) return std::nullopt;
    const auto position = car_class.empty() ? car.race_position : car.class_position;
    return position > 0 ? position : std::nullopt;
}

RacePlace race_place(const SessionOpponents& standings) {
    RacePlace place{.position = standings.player_position,
                    .field = standings.total_cars,
                    .car_class = class_that_counts(standings)};
    if (!place.car_class.empty()) {
        place.position = *standings.player_class_position;
        place.field = 1
                      + static_cast<std::int32_t>(
                          std::ranges::count(standings.opponents, place.car_class, &OpponentData::car_class));
    }
    if (place.position < 1) return place;
    place.ahead = neighbour_at(place.position - 1, place, standings);
    place.behind = neighbour_at(place.position + 1, place, standings);
    if (place.position > 1) place.leader = neighbour_at(1, place, standings);
    // A game may hold back a change of place that may not last.
    if (place.car_class.empty()) place.position = standings.spoken_position.value_or(place.position);
    return place;
}

}
