#include "telemetry/iracing/race_order.h"

#include <algorithm>

namespace telemetry::iracing {

Cars::Cars(const Row& row)
    : lap_fraction(row.reals("CarIdxLapDistPct")),
      last_lap(row.reals("CarIdxLastLapTime")),
      best_lap(row.reals("CarIdxBestLapTime")),
      lap_time(row.reals("CarIdxEstTime")),
      behind_leader(row.reals("CarIdxF2Time")),
      lap(row.wholes("CarIdxLap")),
      laps_done(row.wholes("CarIdxLapCompleted")),
      position(row.wholes("CarIdxPosition")),
      class_position(row.wholes("CarIdxClassPosition")),
      class_id(row.wholes("CarIdxClass")),
      surface(row.wholes("CarIdxTrackSurface")),
      is_on_pit_road(row.flags("CarIdxOnPitRoad")) {}

// Those who are on the leader's lap have followed him across the line, unless he is still on his way there.
void RaceOrder::join_behind_flag(const Cars& cars, const std::vector<std::size_t>& racers) {
    constexpr float line_is_near = 0.9F;
    const auto first = std::ranges::max_element(racers, {}, [&](std::size_t car) { return cars.laps(car); });
    if (first == racers.end() || cars.lap_fraction[*first] > line_is_near) return;
    leader_is_home_ = true;
    for (const std::size_t car : racers) {
        if (cars.lap[car] != cars.lap[*first]) continue;
        finishes_[car] = 0;  // long ago: the game knows his place
        laps_[car] = cars.lap[car];
    }
}

// Everybody's race ends at his first crossing behind the leader's last one.
void RaceOrder::find_finishers(const Cars& cars, const std::vector<std::size_t>& racers, double now) {
    const auto has_crossed = [&](std::size_t car) { return laps_[car] > 0 && cars.lap[car] > laps_[car]; };
    for (const std::size_t car : racers) leader_is_home_ |= has_crossed(car) && cars.lap[car] > furthest_lap_;
    for (const std::size_t car : racers) {
        if (!leader_is_home_ || !has_crossed(car) || finishes_[car]) continue;
        finishes_[car] = now - double{cars.lap_fraction[car]};  // of two at once the farther one was first
        laps_[car] = cars.lap[car];
    }
}

// In laps. Who has finished stays where he crossed the line, before all who do so later.
double RaceOrder::progress(std::size_t car) const {
    constexpr double second = 1e-9;  // so little that only equal laps notice
    return finishes_[car] ? laps_[car] - *finishes_[car] * second : last_seen_[car];
}

// The others pass where he was last seen, while the game leaves him his place until they have crossed the
// line. A car that is only too far away to be sent goes on to count its laps.
bool RaceOrder::has_given_up(const Cars& cars, std::size_t car) const {
    return !cars.is_in_the_world(car) && !finishes_[car] && last_seen_[car] > 0
           && cars.laps_done[car] < static_cast<std::int32_t>(last_seen_[car]);
}

void RaceOrder::step(const Cars& cars, const std::vector<std::size_t>& racers, bool flag_is_out,
                     bool is_watched, double now) {
    constexpr double news_takes = 3;  // s, from a crossing to the game's own place for it
    if (flag_is_out && !has_seen_the_race() && !leader_is_home_) join_behind_flag(cars, racers);
    if (flag_is_out) find_finishers(cars, racers, now);
    std::vector<std::size_t> moving;
    std::vector<std::int32_t> taken;
    for (const std::size_t car : racers) {
        if (cars.is_on_pit_road[car]) laps_done_in_pits_[car] = cars.laps_done[car];
        if (!flag_is_out) furthest_lap_ = std::max(furthest_lap_, cars.lap[car]);
        const bool is_settled = finishes_[car] && now - *finishes_[car] > news_takes;
        if (cars.is_in_the_world(car) && !finishes_[car]) {
            laps_[car] = cars.lap[car];
            last_seen_[car] = cars.laps(car);
        }
        if ((cars.is_in_the_world(car) && !is_settled) || has_given_up(cars, car)) {
            moving.push_back(car);
        } else {
            places_[car] = std::max(cars.position[car], 0);
            taken.push_back(places_[car]);
        }
    }
    // Who races may be sent the nearest cars alone, and cannot know at once who is out.
    const auto is_out = [&](std::size_t car) { return is_watched && has_given_up(cars, car); };
    std::ranges::sort(moving, std::greater(),
                      [&](std::size_t car) { return std::pair(!is_out(car), progress(car)); });
    std::int32_t place = 0;
    for (const std::size_t car : moving) {
        do ++place;
        while (std::ranges::find(taken, place) != taken.end());
        places_[car] = place;
    }
}

}
