#include "driving/laps/write_lap.h"

#include "base/log.h"
#include "telemetry/frame/session_codes.h"

#include <cmath>

namespace driving {

using database::Database;
using telemetry::SessionContext;

namespace {

template <class... Args>
void report(const Result<>& done, fmt::format_string<Args...> text, Args&&... args) {
    if (!done) log_info("{}: {}", fmt::format(text, std::forward<Args>(args)...), done.error().text);
}

void complete_row(Database& db, const LapResult& lap) {
    const std::int64_t id = lap.row.id;
    const CompletedLap& driven = lap.driven;
    report(complete_lap(db, id, {.lap_time = driven.lap_time, .visited_pit_lane = driven.visited_pit_lane}),
           "[LAP] Failed to update lap time for lid {}", id);
    report(record_lap_conditions(db, id, lap.notes.conditions),
           "[LAP] Failed to record lap conditions for lid {}", id);
    report(set_lap_valid(db, id, lap.notes.is_valid), "[LAP] Failed to update lap validity for lid {}", id);
    reconcile_lap_sectors(db, id, driven.lap_time);
    log_info("[LAP] Completed lap {} in {:.3f}s (last_lap_time_ms={}, was_valid={}, live_is_valid={})",
             driven.lap_number, driven.lap_time, lap.frame->last_lap_time_ms, lap.notes.is_valid,
             lap.frame->is_valid_lap);
}

// What the game had not told yet when the session began.
void complete_session(Database& db, std::int64_t session, const SessionContext& game) {
    if (game.session_type) {
        const auto changed = set_session_type_if_unset(db, session, *game.session_type);
        if (!changed)
            log_info("[SESSION] Failed to backfill session_type for session {}: {}", session,
                     changed.error().text);
        else if (*changed)
            log_info(
                "[SESSION] Backfilled session_type={} for session {} (created before the game reported one)",
                *game.session_type, session);
    }
    if (game.total_race_laps) {
        const auto changed = set_total_race_laps_if_unset(db, session, *game.total_race_laps);
        if (!changed)
            log_info("[SESSION] Failed to backfill total_race_laps for session {}: {}", session,
                     changed.error().text);
        else if (*changed)
            log_info("[SESSION] Backfilled total_race_laps={} for session {}", *game.total_race_laps,
                     session);
    }
}

std::optional<database::PersonalBest> best_so_far(Database& db, const LapResult& lap) {
    return get_personal_best(db, {.track = lap.track,
                                  .car = {lap.frame->car},
                                  .wet = lap.frame->is_wet(),
                                  .layout = database::Layout{lap.frame->track_layout}})
        .value_or(std::nullopt);
}

void exclude_if_junk(Database& db, LapResult& lap) {
    const auto signals = lap.notes.activity.signals();
    const auto best = lap.best_before ? std::optional(lap.best_before->best_lap_time) : std::nullopt;
    lap.exclusion = exclusion_of({.lap_time = lap.driven.lap_time,
                                  .start_speed = lap.driven.start_speed,
                                  .lap_number = lap.driven.lap_number,
                                  .visited_pit_lane = lap.driven.visited_pit_lane,
                                  .is_race = lap.frame->session.counts_laps(),
                                  .pit_sectors = lap.notes.activity.pit_sectors(),
                                  .best = best,
                                  .reference = lap.pace,
                                  .signals = signals});
    if (!lap.exclusion) return;
    const auto [reason, mask] = *lap.exclusion;
    if (const auto done = exclude_lap_from_coaching(db, lap.row.id, reason, mask); !done)
        return log_info("[JUNK_LAP] Failed to flag lap {} (lid {}) as excluded ({}): {}",
                        lap.driven.lap_number, lap.row.id, reason, done.error().text);
    log_info("[JUNK_LAP] Auto-excluded lap {} (lid {}, {:.1f}s) reason={} pb={} ref={:.1f}s signals={}",
             lap.driven.lap_number, lap.row.id, lap.driven.lap_time, reason,
             best ? fmt::format("{:.3f}", *best) : "none", lap.pace, text_of(signals));
}

std::string_view kind_of(std::optional<std::uint8_t> type) {
    using namespace telemetry::session_type;
    constexpr std::uint8_t third_practice = practice + 2;
    if (!type) return "Session";
    if (*type <= third_practice) return "Practice";
    if (*type >= qualifying && *type <= superpole) return "Qualifying";
    return *type >= race && *type <= hotstint ? "Race" : "Session";
}

}

void write_lap(Database& db, LapResult& lap) {
    complete_row(db, lap);
    complete_session(db, lap.session, lap.frame->session);
    lap.best_before = best_so_far(db, lap);
    exclude_if_junk(db, lap);
    lap.sectors = get_lap_sectors(db, lap.row.id).value_or(std::nullopt);

    const bool is_good = !lap.exclusion && lap.notes.is_valid;
    lap.is_clean = is_good && !is_pit_lap(lap.driven.start_speed, lap.driven.visited_pit_lane);
    lap.may_be_best = is_good && lap.sectors && lap.driven.start_speed >= 50 && !lap.is_outlier;
}

void promote_best(Database& db, const LapResult& lap) {
    if (!lap.may_be_best) return;
    const SessionContext& session = lap.frame->session;
    const bool wet = lap.frame->is_wet();
    const auto is_best = update_personal_best(db, {.track = lap.track,
                                                   .car = {lap.frame->car},
                                                   .lap_id = lap.row.id,
                                                   .lap_time = lap.driven.lap_time,
                                                   .sectors = *lap.sectors,
                                                   .session_type = session.session_type,
                                                   .is_wet = wet});
    if (!is_best) return log_info("[PB] Failed to store the best lap: {}", is_best.error().text);
    if (!*is_best) return;
    log_info("New {} {} Personal Best at {}! Lap time: {:.3f}s", wet ? "wet" : "dry",
             kind_of(session.session_type), lap.track.text, lap.driven.lap_time);
}

}
