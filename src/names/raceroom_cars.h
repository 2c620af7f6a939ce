#pragma once
#include <string>
#include <string_view>

// The id that RaceRoom's setups are kept under, from any name of the car; of other cars their normalised
// name.
[[nodiscard]] std::string cross_sim_car_key(std::string_view name);
