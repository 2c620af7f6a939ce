#pragma once
#include "database/database.h"

namespace database {

// All that a driver has done with one car on one track.
struct TrackCarProfile {
    std::int32_t total_sessions = 0;
    std::int32_t total_laps = 0;
    std::int32_t total_tips = 0;
    std::int32_t played_tips = 0;
    std::int32_t skipped_tips = 0;
    // Sessions whose best lap was faster, slower, or as fast as that of the session before
    std::int32_t improving_count = 0;
    std::int32_t worsening_count = 0;
    std::int32_t stable_count = 0;
    std::optional<double> best_lap_time;  // seconds
    std::optional<std::int64_t> first_session_date;
    std::optional<std::int64_t> latest_session_date;
    std::optional<std::int64_t> best_lap_session_id;
    std::optional<std::int64_t> best_lap_session_started_at;
};
constexpr auto description(Of<TrackCarProfile>) {
    using P = TrackCarProfile;
    return record("TrackCarProfile", field<&P::total_sessions>(), field<&P::total_laps>(),
                  field<&P::total_tips>(), field<&P::played_tips>(), field<&P::skipped_tips>(),
                  field<&P::improving_count>(), field<&P::worsening_count>(), field<&P::stable_count>(),
                  field<&P::best_lap_time>(), field<&P::first_session_date>(),
                  field<&P::latest_session_date>(), field<&P::best_lap_session_id>(),
                  field<&P::best_lap_session_started_at>());
}

// Sessions without a game count for every game.
Result<TrackCarProfile> get_track_car_profile(Database& db, const TrackName& track, const CarName& car,
                                              std::optional<std::string_view> game);

}
