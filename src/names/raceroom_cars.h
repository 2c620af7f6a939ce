#pragma once
#include "names/games.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace names {

// The id that RaceRoom's setups are kept under, from any name of the car; of other cars their normalised
// name.
[[nodiscard]] std::string cross_sim_car_key(std::string_view name);

// RaceRoom's trucks count half gears: 12 of them are the 6 that the driver knows. Any other car keeps its
// gear.
[[nodiscard]] std::int32_t normalize_truck_gear(std::optional<GameKind> game, std::string_view car,
                                                std::int32_t gear);

}
