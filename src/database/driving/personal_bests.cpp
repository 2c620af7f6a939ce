/*
 * Keeps the fastest lap for each combination of track, car, session type, wetness, game and
 * layout, and works out how fast a lap of the best sectors would be. Reading a best and deciding
 * on a new one go through the same search, so both apply the same matching rules. The best sectors
 * come from the laps table instead, under one shared condition for which sectors count. Tracks and
 * cars are stored here as folded names and keys, while sessions and laps hold the names as text,
 * so each query needs the matching form.
 */
#include "database/driving/personal_bests.h"

#include "base/record/json.h"
#include "database/driving/car_models.h"

namespace database {

// The unique index wraps its nullable columns in IFNULL because SQLite treats NULLs as different
// from one another; without it, two rows of unknown game could exist for the same combination. The
// INSERT OR REPLACE in update_personal_best relies on this index to remove the row it supersedes.
constinit const Sql personal_bests_tables = R"sql(
CREATE TABLE IF NOT EXISTS personal_bests (
    pb_id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,  -- folded
    car_name TEXT NOT NULL,    -- canonical key of the display name
    best_lap_time REAL NOT NULL,
    best_sector_1 REAL,
    best_sector_2 REAL,
    best_sector_3 REAL,
    lap_id INTEGER NOT NULL,
    achieved_at INTEGER NOT NULL,
    session_type INTEGER,
    is_wet INTEGER NOT NULL DEFAULT 0,
    game TEXT,
    track_layout TEXT
);
CREATE INDEX IF NOT EXISTS idx_pb_track_car ON personal_bests(track_name, car_name);
CREATE INDEX IF NOT EXISTS idx_pb_track_car_session ON personal_bests(track_name, car_name, session_type);
CREATE UNIQUE INDEX IF NOT EXISTS idx_pb_unique_track_car_session_wet_game_layout ON personal_bests(
    track_name, car_name, IFNULL(session_type, -1), is_wet, IFNULL(game, ''), IFNULL(track_layout, ''));
)sql";

namespace {

// In sector order, as get_optimal_lap_data uses the index as the sector's number. The names are
// put into the SQL text itself, since a column cannot be a bound parameter.
constexpr std::array<std::string_view, 3> sector_columns{"sector_1_time", "sector_2_time", "sector_3_time"};

// That a sector of lap `l` may be a best one; {0} is its column. Two sectors of exactly the same time were
// copied from one another by an earlier version.
constexpr std::string_view sector_counts = R"sql(
    l.{0} >= 2.0 AND l.{0} < l.lap_time AND l.is_valid = 1
    AND (l.excluded_from_coaching = 0 OR l.exclusion_reason IN ('pit_lap', 'first_lap'))
    AND IFNULL(abs(l.sector_2_time - l.sector_1_time) >= 0.0005, 1)
    AND IFNULL(abs(l.sector_3_time - l.sector_2_time) >= 0.0005, 1))sql";

// With one of `cars`, a list of keys, whatever car is wanted. Of this game and of laps whose game nobody
// knows; without a game those of all.
Result<std::optional<PersonalBest>> find_best(Database& db, const BestOf& wanted, std::string_view cars,
                                              std::optional<std::string_view> game) {
    // No layout at all means any layout; a Layout without a name matches only rows that have none.
    const bool any_layout = !wanted.layout;
    auto best = TRY(db.first_row<PersonalBest>(
        {"SELECT track_name, car_name, best_lap_time, best_sector_1, best_sector_2, best_sector_3, lap_id,",
         "achieved_at FROM personal_bests WHERE track_name = ?1 AND car_name", in_list_2,
         "AND (?3 IS NULL OR session_type = ?3) AND (?4 IS NULL OR is_wet = ?4)",
         "AND (?5 IS NULL OR game IS NULL OR game = ?5) AND (?6 OR track_layout IS NULLIF(?7, ''))",
         "ORDER BY best_lap_time LIMIT 1"},
        wanted.track.folded(), cars, wanted.session_type, wanted.wet, game, any_layout,
        any_layout ? std::nullopt : wanted.layout->name));
    if (!best) return std::nullopt;
    const double time = best->best_lap_time;
    const SectorTimes sectors{best->best_sector_1, best->best_sector_2, best->best_sector_3};
    // If the three sectors do not fit the lap time together, the second and third are withheld and
    // the first is kept as long as it is plausible by itself.
    const bool add_up = sector_times_consistent(sectors, time);
    best->best_sector_1 = plausible_sector(sectors[0], time);
    best->best_sector_2 = add_up ? plausible_sector(sectors[1], time) : std::nullopt;
    best->best_sector_3 = add_up ? plausible_sector(sectors[2], time) : std::nullopt;
    return best;
}

// The defaults, not excluded and no layout, apply when the lap's row cannot be read.
struct LapOfBest {
    bool is_excluded = false;
    std::optional<std::string> layout;
};
constexpr auto description(Of<LapOfBest>) {
    return record("LapOfBest", field<&LapOfBest::is_excluded>(), field<&LapOfBest::layout>());
}

}

// A car may be stored under several keys, and the fastest row of any of them wins. Without a game
// the last one is taken.
Result<std::optional<PersonalBest>> get_personal_best(Database& db, const BestOf& wanted) {
    return find_best(db, wanted, TRY(keys_of_car(db, wanted.car)),
                     wanted.game ? wanted.game : db.last_game());
}

// Looks across all cars. The game comparison gives NULL if either side is unknown, and IFNULL
// turns that into a match. Here a missing layout means rows without a layout, not any layout as in
// find_best.
Result<std::optional<std::int64_t>> fastest_lap_here(Database& db, const TrackName& track,
                                                     const std::optional<std::string>& layout,
                                                     std::optional<std::string_view> game, bool wet) {
    return db.first_row<std::int64_t>(
        "SELECT lap_id FROM personal_bests WHERE track_name = ?1 AND IFNULL(track_layout, '') = ?2 "
        "AND IFNULL(game = ?3, 1) AND is_wet = ?4 ORDER BY best_lap_time LIMIT 1",
        track.folded(), layout.value_or(""), game, wet);
}

// Returns true only if the lap was stored. An excluded lap and one that is not faster are both
// refused with false, which is not an error.
Result<bool> update_personal_best(Database& db, const BestCandidate& lap) {
    const std::string track = lap.track.folded(), car = lap.car.key();
    const auto stored = db.row<LapOfBest>(
        "SELECT excluded_from_coaching, track_layout FROM laps WHERE lap_id = ?1", lap.lap_id);
    const auto [is_excluded, layout] = stored.value_or(LapOfBest());
    if (is_excluded) {
        log.info("[JUNK_LAP] Refusing PB promotion for excluded lap_id={} ({} on {}/{})", lap.lap_id,
                 lap.lap_time, track, car);
        return false;
    }
    // The layout comes from the stored lap and is set even when it has no name, so a lap competes
    // only within its own layout.
    const BestOf same{
        .track = lap.track, .session_type = lap.session_type, .wet = lap.is_wet, .layout = Layout{layout}};
    // Only the car's own key is searched, in the list form find_best expects. Rows of unknown game
    // compete too, so one of them can keep a lap from being stored.
    const auto best =
        TRY(find_best(db, same, to_json(std::array{car}), lap.game ? lap.game : db.last_game()));
    // An equal time keeps the older best: against 83.450 a lap of 83.450 is refused and one of
    // 83.449 is stored. Written as a negation, it also refuses a time that is not a number.
    if (best && !(lap.lap_time < best->best_lap_time)) return false;

    const auto& [s1, s2, s3] = lap.sectors;
    const SectorTimes sectors{plausible_sector(s1, lap.lap_time), plausible_sector(s2, lap.lap_time),
                              plausible_sector(s3, lap.lap_time)};
    // Three zeros mean that no sectors were given, which is not worth a log line. An implausible
    // sector is stored as NULL; the lap time still counts.
    if (lap.sectors != std::array<double, 3>() && (!sectors[0] || !sectors[1] || !sectors[2]))
        log.info(
            "[JUNK_LAP] CVX-4023: dropping implausible sector(s) from PB lap_id={} on {}/{} (raw "
            "{:.3f}/{:.3f}/{:.3f} against lap {:.3f})",
            lap.lap_id, track, car, s1, s2, s3, lap.lap_time);
    // The sectors fill three parameters, ?4 to ?6, so lap_id is ?7. A replaced row is deleted and
    // inserted anew, which gives the best a new pb_id.
    TRY(
        db.run("INSERT OR REPLACE INTO personal_bests (track_name, car_name, best_lap_time, best_sector_1, "
               "best_sector_2, best_sector_3, lap_id, achieved_at, session_type, is_wet, game, track_layout) "
               "VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12)",
               track, car, lap.lap_time, sectors, lap.lap_id, db.now(), lap.session_type, lap.is_wet,
               lap.game ? lap.game : db.session_game, layout));
    return true;
}

// Session type and wetness are left open, so dry and wet laps of all sessions take part. Without a
// game all games do; there is no fallback to the last one here.
Result<std::optional<OptimalLapData>> get_optimal_lap_data(Database& db, const TrackName& track,
                                                           const CarName& car,
                                                           std::optional<std::string_view> game,
                                                           const std::optional<Layout>& layout) {
    const auto best = TRY(find_best(db, {.track = track, .layout = layout}, TRY(keys_of_car(db, car)), game));
    if (!best) return std::nullopt;
    const std::string names = TRY(names_of_car(db, car.display_name()));
    std::array<SectorBestInfo, 3> sectors;
    for (std::size_t i = 0; i < sectors.size(); ++i) {
        // Formatted in two steps: the inner call puts the column into the shared condition, the
        // outer one puts that condition and the car list into the query.
        const std::string sql = fmt::format(
            "SELECT l.{0}, l.lap_id, l.lap_number, l.session_id, l.completed_at "
            "FROM laps l JOIN sessions s USING (session_id) WHERE s.track_name = ?1 "
            "AND IFNULL(l.car_name, s.car_name) {2} AND (?3 IS NULL OR s.game IS NULL OR s.game = ?3) "
            "AND (?4 OR l.track_layout IS NULLIF(?5, '')) AND {1} ORDER BY l.{0} LIMIT 1",
            sector_columns[i], fmt::format(sector_counts, sector_columns[i]), in_list_2);
        const auto found = db.first_row<SectorBestInfo>(Sql::assembled(sql), track.text, names, game, !layout,
                                                        layout ? layout->name : std::nullopt);
        // All three sectors are needed for a sum, so one without a result means there is no
        // optimal lap.
        if (!found || !*found) return std::nullopt;
        sectors[i] = **found;
    }
    // The sectors may come from three different laps. With 28.0, 30.0 and 25.0 the optimum is
    // 83.0; against a best of 84.0 the gap is 1.0 and 98.8 percent is unlocked.
    const double optimal = sectors[0].sector_time + sectors[1].sector_time + sectors[2].sector_time;
    return OptimalLapData{.optimal_lap_time = optimal,
                          .current_pb_time = best->best_lap_time,
                          .gap_to_optimal = best->best_lap_time - optimal,
                          .percentage_unlocked = optimal / best->best_lap_time * 100,
                          .best_sector_1 = sectors[0],
                          .best_sector_2 = sectors[1],
                          .best_sector_3 = sectors[2],
                          .pb_sector_1 = best->best_sector_1,
                          .pb_sector_2 = best->best_sector_2,
                          .pb_sector_3 = best->best_sector_3};
}

// One SELECT per sector, joined by UNION, which drops duplicates: a lap that leads in two sectors
// is listed once. ROW_NUMBER gives first place to a single lap per track, car and game, even when
// times are equal.
Result<std::vector<std::int64_t>> get_best_sector_lap_ids(Database& db) {
    std::string sql;
    for (const std::string_view sector : sector_columns)
        sql += fmt::format(
            "{} SELECT lap_id FROM (SELECT l.lap_id, ROW_NUMBER() OVER (PARTITION BY s.track_name, "
            "s.car_name, s.game ORDER BY l.{}) AS place FROM laps l JOIN sessions s USING (session_id) "
            "WHERE {}) WHERE place = 1",
            sql.empty() ? "" : " UNION", sector, fmt::format(sector_counts, sector));
    return db.rows<std::int64_t>(Sql::assembled(sql));
}

}
