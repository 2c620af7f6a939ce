#pragma once

namespace simulator {

inline constexpr double fuel_per_lap = 2.9;  // l, of every car at Spa

}
