#include "telemetry/iracing/standings.h"

#include "base/text.h"
#include "telemetry/iracing/session.h"
#include "telemetry/shared/units.h"

#include <algorithm>

namespace telemetry::iracing {
namespace {

// Per car, by its index
struct Cars {
    explicit Cars(const Row& row)
        : lap_fraction(row.reals("CarIdxLapDistPct")),
          last_lap(row.reals("CarIdxLastLapTime")),
          best_lap(row.reals("CarIdxBestLapTime")),
          lap_time(row.reals("CarIdxEstTime")),
          behind_leader(row.reals("CarIdxF2Time")),
          lap(row.wholes("CarIdxLap")),
          position(row.wholes("CarIdxPosition")),
          class_position(row.wholes("CarIdxClassPosition")),
          surface(row.wholes("CarIdxTrackSurface")),
          is_on_pit_road(row.flags("CarIdxOnPitRoad")) {}

    PerCar<float> lap_fraction, last_lap, best_lap, lap_time, behind_leader;  // s
    PerCar<std::int32_t> lap, position, class_position, surface;
    PerCar<bool> is_on_pit_road;
};

// The live value, or that of the results.
std::optional<std::int32_t> lap_time(float live, const ResultsEntry* results, float ResultsEntry::*time) {
    constexpr float longest = 1800;
    if (live > 0 && live < longest) return whole_milliseconds(live);
    return results ? driven_milliseconds(results->*time) : std::nullopt;
}

// The same for a place. `first`: what the results count this one from.
std::optional<std::int32_t> place(std::int32_t live, const ResultsEntry* results,
                                  std::int32_t ResultsEntry::*position, std::int32_t first) {
    if (live > 0) return live;
    return results ? std::optional(within_32_bits(std::int64_t{results->*position} + 1 - first))
                   : std::nullopt;
}

OpponentData opponent(const DriverEntry& driver, const ResultsEntry* results, const Cars& cars, bool race) {
    constexpr std::int32_t not_in_the_world = -1;
    const auto car = static_cast<std::size_t>(driver.car_index);
    OpponentData opponent{
        .id = driver.car_index,
        .name = driver.name,
        .lap_number = std::max(cars.lap[car], 0),
        .lap_distance = cars.lap_fraction[car],
        .is_active = cars.surface[car] > not_in_the_world,
        .race_position = place(cars.position[car], results, &ResultsEntry::position, 1),
        .last_lap_time_ms = lap_time(cars.last_lap[car], results, &ResultsEntry::last_time),
        .best_lap_time_ms = lap_time(cars.best_lap[car], results, &ResultsEntry::fastest_time),
        .current_lap_time_ms = driven_milliseconds(cars.lap_time[car]),
        .pit_status = cars.is_on_pit_road[car] ? CarLocation::InPitLane : CarLocation::OnTrack,
        .car_number = driver.car_number,
        .class_position = place(cars.class_position[car], results, &ResultsEntry::class_position, 0),
        .car_class = driver.known_class(),
        .team_name = driver.team,
        .car_model = driver.short_car};
    if (race) opponent.delta_to_leader_ms = driven_milliseconds(cars.behind_leader[car]);
    if (results && results->incidents)
        opponent.incidents = static_cast<std::uint8_t>(std::clamp(*results->incidents, 0, 255));
    return opponent;
}

void fill_player(SessionOpponents& standings, const Row& row, const DriverEntry* driver,
                 const ResultsEntry* results) {
    standings.player_last_lap_time_ms =
        lap_time(row.real("LapLastLapTime"), results, &ResultsEntry::last_time);
    standings.player_best_lap_time_ms =
        lap_time(row.real("LapBestLapTime"), results, &ResultsEntry::fastest_time);
    if (!driver) return;
    standings.player_name = driver->name;
    standings.player_car_class = driver->known_class();
    if (!trim(driver->car_number).empty()) standings.player_car_number = driver->car_number;
}

// Seconds to a car so far away, at the player's speed
std::optional<float> gap(double metres, float speed) {
    constexpr float slowest = 2.8F, longest = 600;
    if (!(metres > 0) || speed < slowest) return std::nullopt;
    const float seconds = static_cast<float>(metres) / speed;
    return seconds < longest ? std::optional(seconds) : std::nullopt;
}

void fill_gaps(SessionOpponents& standings, const Row& row) {
    const auto gap_to = [&](std::int32_t position, std::string_view distance) {
        const bool is_there =
            std::ranges::find(standings.opponents, std::optional(position), &OpponentData::race_position)
            != standings.opponents.end();
        return is_there ? gap(row.wide_real(distance), row.real("Speed")) : std::nullopt;
    };
    standings.gap_to_ahead = gap_to(standings.player_position - 1, "CarDistAhead");
    standings.gap_to_behind = gap_to(standings.player_position + 1, "CarDistBehind");
}

}

SessionOpponents standings(const Row& row, const SessionText* text) {
    const Cars cars(row);
    const std::int32_t player = row.whole("PlayerCarIdx"), session = row.whole("SessionNum", -1);
    const bool race = text && is_race(text->session(session));
    const auto in_range = [](std::int32_t car) {
        return car >= 0 && car < static_cast<std::int32_t>(most_cars);
    };

    SessionOpponents standings{.player_position = 1};
    bool player_found = false;
    if (text && text->driver_info)
        for (const DriverEntry& driver : text->driver_info->drivers) {
            if (!in_range(driver.car_index)) continue;
            if (driver.car_index == player) {
                player_found = true;
                standings.player_position = cars.position[static_cast<std::size_t>(player)];
            } else if (driver.competes()) {
                standings.opponents.push_back(
                    opponent(driver, text->results(session, driver.car_index), cars, race));
            }
        }
    if (const std::int32_t shown = row.whole("CamCarIdx", player); in_range(shown))
        standings.focused_car_id = shown;
    standings.total_cars = static_cast<std::int32_t>(standings.opponents.size()) + (player_found ? 1 : 0);
    fill_player(standings, row, text ? text->driver(player) : nullptr,
                text ? text->results(session, player) : nullptr);
    if (in_range(player)) {
        const auto car = static_cast<std::size_t>(player);
        standings.player_class_position = when_positive(cars.class_position[car]);
        if (race && cars.behind_leader[car] > 0) standings.gap_to_leader = cars.behind_leader[car];
    }
    fill_gaps(standings, row);
    return standings;
}

}
