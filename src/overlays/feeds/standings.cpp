#include "overlays/feeds/standings.h"

#include "settings/settings.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace overlays {
namespace {

constexpr std::size_t most_rows = 40;

TimingTowerEntry standings_row(const Moment& now, const Car& car) {
    return {.position = *car.race_position,
            .id = car.id,
            .name = car.name,
            .last_lap = lap_time_text(car.last_lap_time_ms).value_or("-"),
            .best_lap = lap_time_text(car.best_lap_time_ms).value_or("-"),
            .car_number = car.car_number,
            .car_model = car.car_model,
            .car_class = class_of(now.tick.game, car),
            .tyre = car.tyre_compound_name,
            .class_position = car.class_position,
            .delta_to_leader_ms = car.delta_to_leader_ms,
            .laps_behind = car.laps_behind_leader,
            .gap_ms = {},
            .pit = car.pit_status ? std::optional<std::int32_t>(!car.is_on_track()) : std::nullopt,
            .lap_distance = car.lap_distance,
            .focused = now.field.is_focused(car)};
}

std::optional<std::int32_t> gap_to_previous_entry(const TimingTowerEntry& entry,
                                                  const TimingTowerEntry& previous) {
    if (!(entry.delta_to_leader_ms >= 0 && previous.delta_to_leader_ms >= 0)
        || entry.laps_behind != previous.laps_behind)
        return std::nullopt;
    const std::int32_t gap = *entry.delta_to_leader_ms - *previous.delta_to_leader_ms;
    return gap >= 0 ? std::optional(gap) : std::nullopt;  // while it stands in its box, its own time is old
}

// Between the driver and his neighbours, as his other overlays have it. A game may reckon it from the pace of
// a normal lap, which says half of it behind a safety car, and the last point that both have passed lies in
// the pits for a while.
std::optional<std::int32_t> gap_beside_driver(const Moment& now, const Car& front, const Car& car) {
    const bool is_his = now.field.is_focused(car);
    if (now.tick.spectator || now.field.on_best_laps || !(is_his || now.field.is_focused(front))
        || front.has_finished == true || car.has_finished == true)
        return std::nullopt;
    constexpr float near_s = 30;  // farther ones may be reckoned from the distance
    const float behind =
        is_his ? front.gap_to_player_seconds.value_or(0) : -car.gap_to_player_seconds.value_or(0);
    return behind > 0 && behind < near_s
               ? std::optional(static_cast<std::int32_t>(std::lround(behind * 1000)))
               : std::nullopt;
}

std::optional<std::int32_t> gap_to_front(const Moment& now, const Car& car, const TimingTowerEntry& entry,
                                         const Car& front, const TimingTowerEntry& previous) {
    if (const auto gap = gap_beside_driver(now, front, car)) return gap;
    const bool is_measured = car.gap_to_front_ms && car.id != now.field.own_id;  // his is of other kind
    if (!is_measured)
        if (const auto gap = gap_to_previous_entry(entry, previous)) return gap;
    return now.field.interval(car);
}

// Both cars' laps behind the leader are rounded down: of 0.9 and 2.1, one lap lies between them. Those of a
// result are whole.
std::int32_t laps_between(const Field& field, const Car& front, const Car& car) {
    const std::int32_t counted = car.laps_behind_leader.value_or(0) - front.laps_behind_leader.value_or(0);
    const Car* leader = field.at(1);
    if (!leader || leader->has_finished == true || field.is_result) return counted;
    const auto left_out = [&](const Car& each) {
        const float behind = leader->lap_distance - each.lap_distance;
        return behind - std::floor(behind);
    };
    return counted - (left_out(car) < left_out(front) ? 1 : 0);
}

std::optional<std::string> standings_gap_text(const Field& field, const Car& car) {
    if (car.race_position == 1) return std::nullopt;
    if (car.laps_behind_leader == 1) return "+1 Lap";
    if (car.laps_behind_leader > 1) return fmt::format("+{} Laps", *car.laps_behind_leader);
    if (!car.delta_to_leader_ms) return std::nullopt;
    if (*car.delta_to_leader_ms < 1)
        return field.on_best_laps ? std::nullopt : std::optional<std::string>("");
    return fmt::format("+{:.3f}", *car.delta_to_leader_ms / 1000.0);
}

}

std::optional<TimingTowerData> timing_tower(const Moment& now, const BlueFlags& blue_flags,
                                            const StoppedCars& stopped, const std::vector<Car>& retired) {
    if (now.field.cars.empty()) return std::nullopt;
    TimingTowerData tower{.track_name = now.frame.track,
                          .lap_length = now.frame.circuit().known_length(),
                          .entries = {},
                          .roster = {},
                          .session_type = now.frame.session.session_type,
                          .session_phase = now.frame.session.session_phase,
                          .session = now.tick.events.session};
    const Car* front = nullptr;
    for (const Car& car : now.field.cars) {
        TimingTowerEntry entry = standings_row(now, car);
        if (front) {
            entry.gap_ms = gap_to_front(now, car, entry, *front, tower.entries.back());
            const std::int32_t laps = laps_between(now.field, *front, car);
            if (laps > (entry.gap_ms ? 1 : 0)) entry.laps_to_front = laps;
        }
        front = &car;
        entry.stopped = stopped.is_stopped(car.id);
        entry.blue_flag = blue_flags.is_shown_to(car.id);
        entry.is_disqualified = now.field.disqualified.contains(car.id);
        tower.entries.push_back(std::move(entry));
    }
    for (const Car& car : retired) {
        TimingTowerEntry entry = standings_row(now, car);
        entry.position = tower.entries.back().position + 1;
        entry.id = own_car_id - entry.position;  // no camera finds him
        entry.delta_to_leader_ms = entry.laps_behind = entry.pit = entry.class_position = std::nullopt;
        entry.focused = false;
        entry.is_out = true;
        tower.entries.push_back(std::move(entry));
    }
    if (tower.entries.size() > most_rows) {
        tower.roster = tower.entries;
        tower.entries.resize(most_rows);
    }
    return tower;
}

std::optional<StandingsData> standings(const Moment& now) {
    if (now.field.cars.empty()) return std::nullopt;
    StandingsData data{.rows = {}, .on_best_laps = now.field.on_best_laps};
    for (const Car& car : now.field.cars)
        data.rows.push_back({*car.race_position, car.id, car.name, car.car_number, car.car_model,
                             car.gap_to_player_seconds, now.field.is_focused(car)});
    return data;
}

std::optional<MarqueeData> broadcast_marquee(const Moment& now) {
    if (now.field.cars.empty()) return std::nullopt;
    const settings::BroadcastMarqueeSettings& wanted = now.tick.settings->ui.broadcast_marquee;
    MarqueeData marquee{
        {}, now.frame.session.session_type, wanted.ad_text, wanted.scroll_speed, wanted.show_ad};
    for (const Car& car : now.field.cars)
        marquee.entries.push_back({*car.race_position, car.name, car.car_number, manufacturer_of(car),
                                   lap_time_text(car.best_lap_time_ms), standings_gap_text(now.field, car),
                                   !car.is_on_track(), now.field.disqualified.contains(car.id)});
    return marquee;
}

std::optional<TrackMapData> track_map(const Moment& now, const StoppedCars& stopped) {
    const float down = names::game(now.tick.game).map_z == names::MapZ::down ? 1 : -1;
    TrackMapData map;
    for (const Car& car : now.field.cars) {
        if (!car.world_position) continue;
        const auto [x, y, z] = *car.world_position;
        if (std::isfinite(x + z + car.lap_distance))
            map.cars.push_back({car.id, x, z * down, car.lap_distance, stopped.is_stopped(car.id)});
    }
    return map.cars.empty() ? std::nullopt : std::optional(std::move(map));
}

}
