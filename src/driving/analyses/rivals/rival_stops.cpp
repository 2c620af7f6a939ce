#include "driving/analyses/rivals/rival_stops.h"

#include <algorithm>

namespace driving {

using telemetry::OpponentData;

bool RivalStops::has_stopped(const Car& car, double now) {
    constexpr double lately_s = 30;
    return car.seen_in_pits && now - *car.seen_in_pits < lately_s;
}

void RivalStops::observe(const Tick& tick) {
    for (const OpponentData& other : tick.standings.opponents) {
        Car& car = cars_[other.id];
        if (!other.is_on_track())
            car.seen_in_pits = tick.now;
        else if (!has_stopped(car, tick.now))
            car.place = tick.place.of(other).value_or(0);
    }
}

bool RivalStops::spend_stop(std::int32_t old_place, const Tick& tick) {
    bool spent = false;
    for (const OpponentData& other : tick.standings.opponents) {
        const auto car = cars_.find(other.id);
        const std::int32_t place = tick.place.of(other).value_or(0);
        if (car == cars_.end() || !has_stopped(car->second, tick.now) || car->second.place < 1
            || car->second.place >= old_place || place <= tick.place.position)
            continue;
        car->second.place = place;
        spent = true;
    }
    return spent;
}

}
