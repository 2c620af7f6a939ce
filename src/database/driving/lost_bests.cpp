/*
 * Repairs personal bests whose lap no longer exists or no longer has a time. Each such row is
 * matched against the remaining laps of the same kind, then pointed to the fastest of them or
 * deleted if there is none. The first failure stops the run and leaves the remaining rows as they
 * were.
 */
#include "database/driving/lost_bests.h"

#include "database/driving/lap_rules.h"

namespace database {
namespace {

// What a replacement lap has to match. An empty session type or game matches any, but an empty
// layout matches only laps without one.
struct LostBest {
    std::int64_t pb_id = 0;
    std::string track, car;  // keys
    std::optional<std::int64_t> session_type;
    bool is_wet = false;
    std::optional<std::string> game, layout;
};
constexpr auto description(Of<LostBest>) {
    using B = LostBest;
    return record("LostBest", field<&B::pb_id>(), field<&B::track>(), field<&B::car>(),
                  field<&B::session_type>(), field<&B::is_wet>(), field<&B::game>(), field<&B::layout>());
}

struct Lap {
    std::int64_t lap_id = 0;
    double time = 0;
    std::optional<double> sector_1, sector_2, sector_3;
    std::optional<std::int64_t> completed_at;
    std::string track, car;  // as the session has them
};
constexpr auto description(Of<Lap>) {
    return record("Lap", field<&Lap::lap_id>(), field<&Lap::time>(), field<&Lap::sector_1>(),
                  field<&Lap::sector_2>(), field<&Lap::sector_3>(), field<&Lap::completed_at>(),
                  field<&Lap::track>(), field<&Lap::car>());
}

// The names in the sessions are not folded, so the query leaves track and car open and the loop
// compares them. Laps arrive fastest first, which makes the first match the best one. A session of
// unknown game fits any game, and a lap without a validity mark counts as valid.
Result<std::optional<Lap>> next_best_lap(Database& db, const LostBest& best) {
    auto laps =
        TRY(db.query({"SELECT l.lap_id, l.lap_time, l.sector_1_time, l.sector_2_time, l.sector_3_time,",
                      "l.completed_at, s.track_name, IFNULL(l.car_name, s.car_name)",
                      "FROM laps l JOIN sessions s USING (session_id)",
                      "WHERE (?1 IS NULL OR s.session_type = ?1) AND (?2 IS NULL OR IFNULL(s.game, ?2) = ?2)",
                      "AND l.track_layout IS ?3 AND", is_wet_lap, "= ?4 AND", had_one_weather,
                      "AND l.lap_time > 0 AND IFNULL(l.is_valid, 1) = 1 AND l.excluded_from_coaching = 0",
                      "ORDER BY l.lap_time"},
                     best.session_type, best.game, best.layout, best.is_wet));
    while (auto lap = TRY(laps.next<Lap>()))
        if (TrackName{lap->track}.folded() == best.track && CarName{lap->car}.key() == best.car) return lap;
    return std::nullopt;
}

Result<> replace_or_remove(Database& db, const LostBest& best, std::string_view occasion) {
    const auto lap = TRY(next_best_lap(db, best));
    if (!lap) {
        log.info("{} Personal best for {} / {} removed (no laps left)", occasion, best.track, best.car);
        return db.run("DELETE FROM personal_bests WHERE pb_id = ?1", best.pb_id);
    }
    log.info("{} Personal best for {} / {} re-pointed to lap {} ({:.3f}s)", occasion, best.track, best.car,
             lap->lap_id, lap->time);
    // Only what depends on the lap is changed. The columns of the unique index stay, so the update
    // cannot collide with another best.
    return db.run(
        {"UPDATE personal_bests SET lap_id = ?2, best_lap_time = ?3, best_sector_1 = ?4, best_sector_2 = ?5,",
         "best_sector_3 = ?6, achieved_at = ?7 WHERE pb_id = ?1"},
        best.pb_id, lap->lap_id, lap->time, plausible_sector(lap->sector_1, lap->time),
        plausible_sector(lap->sector_2, lap->time), plausible_sector(lap->sector_3, lap->time),
        lap->completed_at.value_or(db.now()));
}

}

Result<> replace_lost_bests(Database& db, std::string_view occasion) {
    // The list is complete before the first change, so updating and deleting in the loop does not
    // disturb the query. A lap that exists but has lost its time counts as gone.
    for (const LostBest& best : TRY(db.rows<LostBest>(
             "SELECT pb_id, track_name, car_name, session_type, is_wet, game, track_layout "
             "FROM personal_bests WHERE lap_id NOT IN (SELECT lap_id FROM laps WHERE lap_time IS NOT NULL)")))
        TRY(replace_or_remove(db, best, occasion));
    return {};
}

}
