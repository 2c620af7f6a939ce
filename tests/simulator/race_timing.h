#pragma once
#include "drive.h"
#include "speed_profile.h"

// What several simulators reckon alike
namespace simulator {

// What a car at usual speed needs for that way
inline double seconds_behind(const CarState& car, const CarState& other) {
    const SpeedProfile& usual = speed_profiles().flying;
    return (other.completed_laps - car.completed_laps) * usual.duration() + usual.time_at(other.metres)
           - usual.time_at(car.metres);
}

inline const CarState& at_position(const Moment& moment, int position) {
    return *std::ranges::find(moment.cars, position, &CarState::position);
}

inline bool stands_on_grid(const CarState& car) { return car.stage == Stage::grid; }

// A race's first lap, where it is timed from the green light also for who comes to the line on the move
struct LapClock {
    double began_at = 0;  // s
    std::optional<double> last_lap, best_lap;
};
inline LapClock clock_from_green(const Moment& moment, const CarState& car) {
    LapClock clock{moment.time - car.lap_time, car.last_lap, car.best_lap};
    if (moment.kind != Kind::race) return clock;
    if (car.first_lap_end) {
        const double first = *car.first_lap_end - moment.started_at;
        clock.best_lap = std::min(first, car.best_but_first.value_or(first));
        if (car.completed_laps == 1) clock.last_lap = first;
    }
    if (car.completed_laps < 1) clock.began_at = moment.started_at;
    return clock;
}

}
