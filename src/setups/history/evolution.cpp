#include "setups/history/evolution.h"

#include "database/reports/progression.h"
#include "names/track_identity.h"
#include "setups/log_target.h"

#include <algorithm>
#include <cmath>

namespace setups {
namespace {

std::uint32_t more_laps(std::uint32_t laps, std::int64_t more) {
    return static_cast<std::uint32_t>(
        std::min<std::int64_t>(laps + std::clamp<std::int64_t>(more, 0, UINT32_MAX), UINT32_MAX));
}

std::optional<database::SetupHistorySummary> summary_of(
    const std::vector<database::SetupHistorySummary>& rows) {
    if (rows.empty()) return std::nullopt;
    database::SetupHistorySummary all{.car = rows[0].car, .track = rows[0].track, .condition_key = "all"};
    for (const auto& row : rows) {
        all.total_laps = more_laps(all.total_laps, row.total_laps);
        all.last_updated = std::max(all.last_updated, row.last_updated);
    }
    all.confidence_level = all.total_laps < 3     ? "learning"
                           : all.total_laps <= 10 ? "preliminary"
                                                  : "confident";
    return all;
}

// In the dry: after a first evening in the rain, most of what was found would be the weather.
std::optional<ImprovementStatsInfo> improvement_over(std::vector<LapTimeTrendPoint> trend) {
    std::erase_if(trend, &LapTimeTrendPoint::is_wet);
    if (trend.size() < 2) return std::nullopt;
    const double first = trend[0].best_lap,
                 best = std::ranges::min(trend, {}, &LapTimeTrendPoint::best_lap).best_lap;
    if (!std::isfinite(best)) return std::nullopt;
    const auto sessions = static_cast<std::uint32_t>(trend.size());
    const double gain = first - best;
    return ImprovementStatsInfo{first, best, gain, gain / first * 100, sessions, gain / (sessions - 1)};
}

}

std::vector<SetupComboInfo> get_setup_evolution_combos(database::Database& db) {
    const auto rows = database::list_setup_history_combos(db);
    if (!rows) {
        setup_log.info("[EVOLUTION] Failed to list combos: {}", rows.error().text);
        return {};
    }
    std::vector<SetupComboInfo> combos;
    for (const database::SetupHistoryCombo& row : *rows) {
        const std::string track = names::resolve_track_alias(row.track).key;
        const auto same = std::ranges::find_if(combos, [&](const SetupComboInfo& known) {
            return known.car == row.car && known.track == track && known.game == row.game;
        });
        SetupComboInfo& combo = same != combos.end()
                                    ? *same
                                    : combos.emplace_back(SetupComboInfo{row.car, track, 0, 0, row.game});
        combo.session_count = more_laps(combo.session_count, row.total_laps);
        combo.last_updated = std::max(combo.last_updated, row.last_updated);
    }
    return combos;
}

SetupEvolutionData get_setup_evolution_data(database::Database& db, const names::CarName& car,
                                            const names::TrackName& track, std::optional<std::string> game) {
    const names::TrackName key{names::resolve_track_alias(track.text).key};
    setup_log.info("[EVOLUTION] Querying evolution data for car='{}', track='{}' (normalized from '{}')",
                   car.text, key.text, track.text);
    if (!game) game = db.last_game();
    SetupEvolutionData data{.available_combos = get_setup_evolution_combos(db)};
    if (const auto conditions = database::list_setup_history_conditions(db, car, key, game))
        data.history_summary = summary_of(*conditions);
    else
        setup_log.info("[EVOLUTION] Failed to list setup history for {}/{}: {}", car.text, key.text,
                       conditions.error().text);
    auto sessions = database::get_session_progression(db, key, car, game)
                        .value_or(std::vector<database::SessionProgression>());
    std::erase_if(sessions, [](const auto& session) { return session.best_lap_time <= 0; });
    // The layout driven last: a lap of a short one would beat all others.
    for (const auto& session : sessions)
        if (session.track_layout == sessions.back().track_layout)
            data.lap_time_trend.push_back({.session_id = session.session_id,
                                           .timestamp = session.started_at,
                                           .best_lap = session.best_lap_time,
                                           .avg_lap = session.average_lap_time,
                                           .lap_count = session.total_laps,
                                           .is_wet = session.is_wet});
    data.improvement_stats = improvement_over(data.lap_time_trend);
    return data;
}

}
