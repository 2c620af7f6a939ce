#include "database/reports/progression.h"

#include "database/driving/lap_rules.h"
#include "database/driving/session_history.h"
#include "database/driving/sessions_and_laps.h"

#include <algorithm>
#include <cmath>

namespace database {

namespace {

// Two sectors of the same time were copied from one another by an earlier version.
bool sectors_count(const LapData& lap) {
    constexpr double same = 0.0005;
    return lap.is_valid && lends_sectors(lap) && has_all_times(lap)
           && std::abs(lap.sector_3 - lap.sector_2) >= same && std::abs(lap.sector_2 - lap.sector_1) >= same;
}

std::optional<double> best_sector(const std::vector<LapData>& laps, double LapData::*sector) {
    std::optional<double> best;
    for (const LapData& lap : laps) {
        const auto time = plausible_sector(lap.*sector, lap.lap_time);
        if (time && sectors_count(lap) && (!best || time < best)) best = time;
    }
    return best;
}

}

Result<std::vector<SessionProgression>> get_session_progression(Database& db, const TrackName& track,
                                                                const CarName& car,
                                                                std::optional<std::string_view> game,
                                                                std::optional<std::string_view> layout) {
    auto sessions = TRY(get_sessions_for_track(db, track, car, game, layout));
    std::ranges::reverse(sessions);
    std::vector<SessionProgression> steps;
    for (const SessionInfo& session : sessions) {
        const auto laps = TRY(get_session_laps(db, session.session_id));
        steps.push_back({.session_id = session.session_id,
                         .session_number = steps.size() + 1,
                         .started_at = session.started_at,
                         .best_lap_time = session.best_lap_time,
                         .average_lap_time = session.average_lap_time,
                         .consistency_std_dev = session.consistency_std_dev,
                         .best_sector_1 = best_sector(laps, &LapData::sector_1),
                         .best_sector_2 = best_sector(laps, &LapData::sector_2),
                         .best_sector_3 = best_sector(laps, &LapData::sector_3),
                         .total_laps = session.total_laps,
                         .game = session.game,
                         .track_layout = session.track_layout,
                         .is_wet = session.is_wet});
    }
    return steps;
}

}
