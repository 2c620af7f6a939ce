#pragma once
#include "driving/fuel_figures.h"

#include <optional>
#include <string_view>

// One reckoning of the race's fuel, so that screen and voice give the same figures.
namespace driving {

struct Tick;

[[nodiscard]] FuelStopPlan fuel_stop_plan(const Tick& tick);
// To stop on this lap, however long the fuel lasts
void call_in(FuelStopPlan& plan, const Tick& tick, std::string_view reason);

// Litres for a race by time. The less sure the source of the litres a lap (FuelTracker::source), the more
// reserve.
[[nodiscard]] std::optional<float> fuel_needed_for_race(float per_lap, std::string_view source,
                                                        float remaining_s, float lap_time_s);

}
