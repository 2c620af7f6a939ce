#pragma once
#include "database/setups/history.h"

// How the lap times of a car on a track have developed, for the pages. What cannot be read is logged and left
// empty.
namespace setups {

struct SetupComboInfo {
    std::string car, track;
    std::uint32_t session_count = 0;  // laps, in spite of its name
    std::int64_t last_updated = 0;
    std::optional<std::string> game;
};
constexpr auto description(Of<SetupComboInfo>) {
    using R = SetupComboInfo;
    return record("SetupComboInfo", field<&R::car>(), field<&R::track>(), field<&R::session_count>(),
                  field<&R::last_updated>(), field<&R::game>());
}

struct LapTimeTrendPoint {
    std::int64_t session_id = 0, timestamp = 0;
    double best_lap = 0, avg_lap = 0;  // seconds
    std::int32_t lap_count = 0;
    std::optional<std::string> setup_hash = {};  // never filled
    bool is_wet = false;                         // the best lap was
};
constexpr auto description(Of<LapTimeTrendPoint>) {
    using R = LapTimeTrendPoint;
    return record("LapTimeTrendPoint", field<&R::session_id>(), field<&R::timestamp>(), field<&R::best_lap>(),
                  field<&R::avg_lap>(), field<&R::lap_count>(), field<&R::setup_hash>(), field<&R::is_wet>());
}

struct SetupChangeInfo {
    std::int64_t timestamp = 0;
    std::string parameter, old_value, new_value;
    std::optional<double> lap_time_before, lap_time_after, improvement;
};
constexpr auto description(Of<SetupChangeInfo>) {
    using R = SetupChangeInfo;
    return record("SetupChangeInfo", field<&R::timestamp>(), field<&R::parameter>(), field<&R::old_value>(),
                  field<&R::new_value>(), field<&R::lap_time_before>(), field<&R::lap_time_after>(),
                  field<&R::improvement>());
}

struct ImprovementStatsInfo {
    double first_best_lap = 0, current_best_lap = 0, total_improvement = 0, improvement_percent = 0;
    std::uint32_t sessions_count = 0;
    double avg_improvement_per_session = 0;
};
constexpr auto description(Of<ImprovementStatsInfo>) {
    using R = ImprovementStatsInfo;
    return record("ImprovementStatsInfo", field<&R::first_best_lap>(), field<&R::current_best_lap>(),
                  field<&R::total_improvement>(), field<&R::improvement_percent>(),
                  field<&R::sessions_count>(), field<&R::avg_improvement_per_session>());
}

struct SetupEvolutionData {
    std::vector<SetupComboInfo> available_combos;
    std::optional<database::SetupHistorySummary> history_summary;
    std::vector<LapTimeTrendPoint> lap_time_trend;  // the oldest first
    std::vector<SetupChangeInfo> recent_changes;    // always empty: get_applied_setup_changes has them
    std::optional<ImprovementStatsInfo> improvement_stats;
};
constexpr auto description(Of<SetupEvolutionData>) {
    using R = SetupEvolutionData;
    return record("SetupEvolutionData", field<&R::available_combos>(), field<&R::history_summary>(),
                  field<&R::lap_time_trend>(), field<&R::recent_changes>(), field<&R::improvement_stats>());
}

// The most driven first.
[[nodiscard]] std::vector<SetupComboInfo> get_setup_evolution_combos(database::Database& db);
// Without a game: in the handle's last one.
[[nodiscard]] SetupEvolutionData get_setup_evolution_data(database::Database& db, const names::CarName& car,
                                                          const names::TrackName& track,
                                                          std::optional<std::string> game);

}
