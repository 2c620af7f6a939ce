#pragma once
#include <array>
#include <optional>
#include <string_view>

// Which laps count for what. The texts are conditions of SQL over a lap `l`.
namespace database {

// Known to be wet: by the state of the surface where the simulator tells it, else by rain or grip.
inline constexpr std::string_view is_wet_lap =
    "(CASE WHEN l.track_grip_is_surface = 1 AND l.track_grip_max IS NOT NULL THEN l.track_grip_max >= 5 "
    "ELSE IFNULL(l.rain_intensity_max, 0) >= 1 OR IFNULL(l.track_grip_max, 0) >= 5 END)";

using SectorTimes = std::array<std::optional<double>, 3>;  // seconds

// Whether the sectors can be those of a lap of this time. Where one is missing, nothing speaks against it.
[[nodiscard]] bool sector_times_consistent(const SectorTimes& sectors, double lap_time);
// A sector that is missing, or shorter than any sector, or longer than its lap, is none.
[[nodiscard]] std::optional<double> plausible_sector(std::optional<double> sector, double lap_time);

}
