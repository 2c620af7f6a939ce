#pragma once
#include <array>
#include <optional>

namespace database {

using SectorTimes = std::array<std::optional<double>, 3>;  // seconds

// Whether the sectors can be those of a lap of this time. Where one is missing, nothing speaks against it.
[[nodiscard]] bool sector_times_consistent(const SectorTimes& sectors, double lap_time);

}
