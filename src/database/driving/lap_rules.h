#pragma once
#include <array>
#include <optional>
#include <span>
#include <string_view>

// Which laps count for what. The texts are conditions of SQL over a lap `l`.
namespace database {

struct LapData;

// Known to be wet. Laps of earlier versions only have the codes of surface, rain and grip.
inline constexpr std::string_view is_wet_lap =
    "IFNULL(l.is_wet, CASE WHEN l.track_grip_is_surface = 1 AND l.track_grip_max IS NOT NULL "
    "THEN l.track_grip_max >= 5 "
    "ELSE IFNULL(l.rain_intensity_max, 0) >= 1 OR IFNULL(l.track_grip_max, 0) >= 5 END)";
inline constexpr std::string_view has_unknown_weather =
    "COALESCE(l.is_wet, l.track_grip_max, l.rain_intensity_max) IS NULL";
// Others are no measure of a wet lap, nor of a dry one.
inline constexpr std::string_view had_one_weather = "l.weather_turned = 0";

// Timed, valid, and good enough to learn from.
inline constexpr std::string_view is_good_lap =
    "(l.is_valid = 1 AND l.lap_time > 0 AND l.excluded_from_coaching = 0)";
inline constexpr std::string_view is_good_or_first_lap =
    "(l.is_valid = 1 AND l.lap_time > 0 AND (l.excluded_from_coaching = 0 OR l.exclusion_reason = "
    "'first_lap'))";
// As `telemetry::DrivenLap` says it
inline constexpr std::string_view began_slowly = "(IFNULL(l.start_speed, 0) > 0 AND l.start_speed < 50)";

// Of session `s`. None: the game has no layouts, or has told of none.
inline constexpr std::string_view layout_of_session =
    "(SELECT o.track_layout FROM laps o WHERE o.session_id = s.session_id AND o.track_layout <> '' "
    "ORDER BY o.lap_id DESC LIMIT 1)";

// All of these, and no visit to the pit lane.
[[nodiscard]] bool is_clean_timed_lap(const LapData& lap);
[[nodiscard]] bool is_clean_flying_lap(const LapData& lap);  // the same, whatever its time

// Also the first one of a race: nothing to learn from, but after a rolling start it may be the quickest.
[[nodiscard]] bool counts_in_results(const LapData& lap);

// Not excluded, or only for its way through the pits or for the start: it still has sectors to go by.
[[nodiscard]] bool lends_sectors(const LapData& lap);
// Timed, and so its three sectors.
[[nodiscard]] bool has_all_times(const LapData& lap);

using SectorTimes = std::array<std::optional<double>, 3>;  // seconds

// Whether the sectors can be those of a lap of this time. Where one is missing, nothing speaks against it.
[[nodiscard]] bool sector_times_consistent(const SectorTimes& sectors, double lap_time);
// A sector that is missing, or shorter than any sector, or longer than its lap, is none.
[[nodiscard]] std::optional<double> plausible_sector(std::optional<double> sector, double lap_time);

// Of no values both are 0.
[[nodiscard]] double mean(std::span<const double> values);
[[nodiscard]] double standard_deviation(std::span<const double> values);  // of all there are, not of a sample

}
