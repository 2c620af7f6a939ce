#pragma once
#include "telemetry/iracing/block.h"

#include <optional>
#include <vector>

namespace telemetry::iracing {

// What the game tells of every car, by its index
struct Cars {
    explicit Cars(const Row& row);
    [[nodiscard]] bool is_in_the_world(std::size_t car) const { return surface[car] >= 0; }
    [[nodiscard]] double laps(std::size_t car) const { return lap[car] + double{lap_fraction[car]}; }

    PerCar<float> lap_fraction, last_lap, best_lap, lap_time, behind_leader;  // s
    PerCar<std::int32_t> lap, laps_done, position, class_position, class_id, surface;
    PerCar<bool> is_on_pit_road;
};

// The places in a race. The game moves a car only when it crosses the line, and tells it up to two seconds
// later; here it stands where it drives.
class RaceOrder {
public:
    // `racers`: their indexes. `flag_is_out`: the leader comes home about now, or has. `is_watched`: by
    // somebody who does not race himself.
    void step(const Cars& cars, const std::vector<std::size_t>& racers, bool flag_is_out, bool is_watched,
              double now);

    [[nodiscard]] std::int32_t place(std::size_t car) const { return places_[car]; }  // 0: none
    [[nodiscard]] bool has_finished(std::size_t car) const { return finishes_[car].has_value(); }
    // The game measures a car's time only at the line: it knows nothing of a stop since.
    [[nodiscard]] bool has_old_time(const Cars& cars, std::size_t car) const {
        return laps_done_in_pits_[car] == cars.laps_done[car];
    }
    // False for who came when the flag was out: he cannot know who had finished by then.
    [[nodiscard]] bool has_seen_the_race() const { return furthest_lap_ > 0; }

private:
    void join_behind_flag(const Cars& cars, const std::vector<std::size_t>& racers);
    void find_finishers(const Cars& cars, const std::vector<std::size_t>& racers, double now);
    [[nodiscard]] double progress(std::size_t car) const;
    [[nodiscard]] bool has_given_up(const Cars& cars, std::size_t car) const;

    PerCar<std::int32_t> places_{}, laps_{};
    PerCar<double> last_seen_{};                               // in the world, in laps
    PerCar<std::optional<std::int32_t>> laps_done_in_pits_{};  // when it was last seen there
    PerCar<std::optional<double>> finishes_{};                 // s
    std::int32_t furthest_lap_ = 0;                            // of all cars, before the flag was out
    bool leader_is_home_ = false;
};

}
