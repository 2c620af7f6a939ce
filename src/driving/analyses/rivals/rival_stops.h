#pragma once
#include "driving/tick/tick.h"

#include <cstdint>
#include <map>
#include <optional>

namespace driving {

// Who has been in the pits lately: a place won on a car that stops is none that the driver has fought for.
class RivalStops {
public:
    void observe(const Tick& tick);
    // Whether a car that was ahead of the driver in the old place has stopped and is behind now. Each stop
    // is spent on one change: the next place may be won on the road.
    bool spend_stop(std::int32_t old_place, const Tick& tick);

private:
    struct Car {
        std::int32_t place = 0;  // before it stopped; once it has been spent, behind it
        std::optional<double> seen_in_pits;
    };
    static bool has_stopped(const Car& car, double now);

    std::map<std::int32_t, Car> cars_;  // by id
};

}
