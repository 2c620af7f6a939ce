#pragma once
#include "driving/fuel_figures.h"
#include "driving/next_stop.h"

#include <optional>

namespace driving {

struct DrivingSnapshot;
struct Tick;

// `plan`: with what the analyses have called him in for. None: nothing is reckoned yet, or he is in the pits,
// where it depends on what he gets.
[[nodiscard]] std::optional<NextStop> decide_stop(const Tick& tick, const FuelStopPlan& plan);

// Whatever the fuel says, he has to come in at once: nobody tells him of a later lap then. As of the last
// tick, when all analyses had their say.
[[nodiscard]] bool is_called_in(const Tick& tick);
// ... for tires or repairs, and fills up there: he need not save.
[[nodiscard]] bool refuels_when_called_in(const DrivingSnapshot& driving);

}
