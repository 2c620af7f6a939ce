#include "driving/laps/junk_lap.h"

#include <cmath>

namespace driving {
namespace {

std::string_view how_it_was_driven(const LapSignals& lap) {
    const bool slow = lap.avg_speed_kmh < 80;
    if (lap.stationary_fraction > 0.5F) return "afk";
    if (lap.off_track_fraction > 0.3F) return "off_track";
    if (lap.drift_fraction > 0.25F && slow) return "drift";
    const bool cruising = lap.brake_event_fraction < 0.02F && lap.full_throttle_fraction < 0.05F
                          && lap.no_input_fraction > 0.6F && slow;
    return cruising ? "cruise" : "";
}

// He drove home, or let the tires cool. Beside the laps of the same day: a beginner is slower than his best
// one, too, and in the rain everybody is.
bool was_rolled_round(const LapFacts& lap) {
    constexpr float share = 0.25F;  // that is noticed some straights into the lap
    constexpr double slow = 1.1;
    return !lap.is_race && !lap.is_wet && lap.signals && lap.session_best
           && static_cast<float>(lap.easy_frames) > share * static_cast<float>(lap.signals->samples)
           && lap.driven.lap_time > slow * *lap.session_best;
}

}

std::optional<Exclusion> exclusion_of(const LapFacts& lap) {
    const telemetry::DrivenLap& driven = lap.driven;
    if (!std::isnormal(driven.lap_time) || driven.lap_time < 0) return std::nullopt;
    if (lap.has_flashback) return Exclusion{"flashback"};
    const bool is_from_grid = lap.is_race && driven.lap_number <= 1 && !driven.visited_pit_lane;
    if (!is_from_grid && driven.is_pit_lap()) return Exclusion{"pit_lap", lap.pit_sectors};
    if (driven.lap_number <= 1 && (!driven.began_at_speed() || lap.is_race)) return Exclusion{"first_lap", 1};
    if (!driven.was_seen_whole) return Exclusion{"joined"};
    const bool is_new_best = lap.best && driven.lap_time < *lap.best;  // the safety car came at its very end
    if (lap.was_neutralized && !is_new_best) return Exclusion{"safety_car"};
    if (lap.best) {
        if (std::isfinite(*lap.best) && *lap.best > 0 && driven.lap_time > 1.5 * *lap.best)
            return Exclusion{"pace_vs_pb"};
    } else if (lap.reference > 0 && driven.lap_time > 1.75 * lap.reference) {
        return Exclusion{"pace_vs_reference"};
    }
    if (driven.lap_time > 720) return Exclusion{"implausible_lap_time"};
    if (was_rolled_round(lap)) return Exclusion{"cruise"};
    const std::string_view reason = lap.signals ? how_it_was_driven(*lap.signals) : "";
    return reason.empty() ? std::nullopt : std::optional(Exclusion{reason});
}

}
