#pragma once
#include "drive.h"
#include "speed_profile.h"

#include <cmath>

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

// Somebody who has driven a lap more comes up behind him.
inline bool is_being_lapped(const Moment& moment, const CarState& car) {
    constexpr double near_s = 2.5;
    if (moment.kind != Kind::race || !moment.has_started || car.place != Place::track) return false;
    return std::ranges::any_of(moment.cars, [&](const CarState& other) {
        const double laps = other.completed_laps + other.lap_fraction - car.completed_laps - car.lap_fraction;
        const double behind_s =
            std::remainder(car.lap_fraction - other.lap_fraction, 1.0) * speed_profiles().flying.duration();
        return other.place == Place::track && laps > 0.5 && behind_s > 0 && behind_s < near_s;
    });
}

// The phase of a full-course yellow, as the games of one old engine number them. They know no virtual one.
inline std::int8_t yellow_phase_of(Caution caution) {
    switch (caution) {
        case Caution::pits_closed: return 2;
        case Caution::pits_open: return 4;
        case Caution::last_lap: return 5;
        default: return 0;
    }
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
