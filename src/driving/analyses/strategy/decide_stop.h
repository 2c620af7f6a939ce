#pragma once
#include "driving/fuel_figures.h"
#include "driving/next_stop.h"

#include <optional>

namespace driving {

struct Tick;

// `plan`: with what the analyses have called him in for. None: nothing is reckoned yet, or he is in the pits,
// where it depends on what he gets.
[[nodiscard]] std::optional<NextStop> decide_stop(const Tick& tick, const FuelStopPlan& plan);

// He begins the race with so little fuel that he has to stop once more than with a full tank, or before the
// stop that he owes. Who starts light for a stop that he makes anyway has meant to.
[[nodiscard]] bool starts_short_of_fuel(const Tick& tick);

// Whatever the fuel says, he has to come in at once: nobody tells him of a later lap then. As of the last
// tick, when all analyses had their say.
[[nodiscard]] bool is_called_in(const Tick& tick);

}
