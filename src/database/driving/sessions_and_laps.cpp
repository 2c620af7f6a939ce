#include "database/driving/sessions_and_laps.h"

#include "base/numbers.h"
#include "base/text.h"
#include "database/driving/lap_rules.h"
#include "database/driving/lost_bests.h"

#include <cmath>

namespace database {

constinit const Sql sessions_and_laps_tables = R"sql(
CREATE TABLE IF NOT EXISTS sessions (
    session_id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,
    car_name TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    session_type INTEGER,  -- 10 and above are races
    game TEXT,
    app_version TEXT,
    polling_rate_hz REAL,
    total_race_laps INTEGER,
    imported_reference INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_sessions_track_car ON sessions(track_name, car_name);

-- A lap has a row from its start; while it is driven, lap_time is NULL.
CREATE TABLE IF NOT EXISTS laps (
    lap_id INTEGER PRIMARY KEY AUTOINCREMENT,
    session_id INTEGER NOT NULL,
    lap_number INTEGER NOT NULL,
    lap_time REAL,
    sector_1_time REAL,
    sector_2_time REAL,
    sector_3_time REAL,
    is_valid BOOLEAN DEFAULT 1,
    completed_at INTEGER,
    start_speed REAL DEFAULT 0.0,
    excluded_sector_mask INTEGER NOT NULL DEFAULT 0,
    visited_pit_lane INTEGER NOT NULL DEFAULT 0,
    excluded_from_coaching INTEGER NOT NULL DEFAULT 0,
    exclusion_reason TEXT,
    pinned INTEGER NOT NULL DEFAULT 0,  -- 1 keeps its samples when space runs short
    track_grip_min INTEGER,
    track_grip_max INTEGER,
    rain_intensity_max INTEGER,
    track_grip_is_surface INTEGER,
    is_wet INTEGER,  -- NULL: the simulator tells no weather
    weather_turned INTEGER NOT NULL DEFAULT 0,
    track_temp INTEGER,  -- °C; NULL: the simulator tells none, or the lap is older
    track_layout TEXT,
    car_name TEXT,  -- NULL: that of the session
    FOREIGN KEY (session_id) REFERENCES sessions(session_id)
);
CREATE INDEX IF NOT EXISTS idx_laps_session ON laps(session_id);
CREATE INDEX IF NOT EXISTS idx_laps_sectors ON laps(session_id, sector_1_time, sector_2_time, sector_3_time);

CREATE TABLE IF NOT EXISTS tracks (
    track_id INTEGER PRIMARY KEY AUTOINCREMENT,
    name TEXT NOT NULL UNIQUE,
    display_name TEXT NOT NULL,
    length REAL NOT NULL
);
)sql";

namespace {

// LapData
constexpr std::string_view lap_columns = R"sql(
    l.lap_id, l.lap_number,
    IFNULL(l.lap_time, 0.0), IFNULL(l.sector_1_time, 0.0), IFNULL(l.sector_2_time, 0.0), IFNULL(l.sector_3_time, 0.0),
    l.is_valid, l.lap_time IS NOT NULL AND l.completed_at IS NOT NULL, 0.0, IFNULL(l.start_speed, 0.0),
    l.visited_pit_lane, l.excluded_from_coaching, l.exclusion_reason, l.excluded_sector_mask)sql";

constexpr std::string_view abandoned =
    "excluded_from_coaching = 1, exclusion_reason = 'abandoned', excluded_sector_mask = 0, is_valid = 0";

bool is_known(std::string_view car) { return !car.empty() && !equal_ignoring_ascii_case(car, "unknown"); }

}

// ---- while driving ----------------------------------------------------------------------------------------

Result<std::int64_t> create_session(Database& db, const NewSession& session) {
    db.session_game = session.game;
    return db.insert(
        "INSERT INTO sessions (track_name, car_name, started_at, session_type, game, app_version, "
        "polling_rate_hz) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)",
        session.track.text, session.car.display_name(), db.now(), session.session_type, session.game,
        db.program().version, db.program().polling_rate_hz);
}

Result<bool> set_session_type_if_unset(Database& db, std::int64_t session_id, std::uint8_t session_type) {
    return TRY(
        db.change("UPDATE sessions SET session_type = ?2 WHERE session_id = ?1 AND session_type IS NULL",
                  session_id, session_type));
}

Result<bool> set_session_car_if_unknown(Database& db, std::int64_t session_id, const CarName& car) {
    const std::string name = car.display_name();
    if (!is_known(trim(name))) return false;
    return TRY(
        db.change("UPDATE sessions SET car_name = ?2 WHERE session_id = ?1 "
                  "AND (car_name = '' OR car_name = 'unknown' COLLATE NOCASE)",
                  session_id, name));
}

Result<bool> set_total_race_laps_if_unset(Database& db, std::int64_t session_id, std::int32_t laps) {
    if (laps < 1) return false;
    return TRY(db.change(
        "UPDATE sessions SET total_race_laps = ?2 WHERE session_id = ?1 AND total_race_laps IS NULL",
        session_id, laps));
}

Result<std::int64_t> create_lap(Database& db, const NewLap& lap) {
    const std::string name = lap.car.display_name();
    const std::string_view car = trim(name);
    return db.insert(
        "INSERT INTO laps (session_id, lap_number, start_speed, track_layout, car_name) "
        "VALUES (?1, ?2, ?3, NULLIF(?4, ''), ?5)",
        lap.session_id, lap.lap_number, lap.start_speed, lap.layout,
        is_known(car) ? std::optional(car) : std::nullopt);
}

Result<> complete_lap(Database& db, std::int64_t lap_id, const CompletedLap& lap) {
    return db.run(
        "UPDATE laps SET lap_time = ?2, completed_at = ?3, visited_pit_lane = ?4, "
        "start_speed = IFNULL(?5, start_speed) WHERE lap_id = ?1",
        lap_id, lap.lap_time, db.now(), lap.visited_pit_lane, lap.start_speed);
}

Result<> set_lap_valid(Database& db, std::int64_t lap_id, bool is_valid) {
    return db.run("UPDATE laps SET is_valid = ?2 WHERE lap_id = ?1", lap_id, is_valid);
}

Result<> record_lap_conditions(Database& db, std::int64_t lap_id, const LapConditions& conditions) {
    return db.run(
        "UPDATE laps SET track_grip_min = ?2, track_grip_max = ?3, rain_intensity_max = ?4, "
        "track_grip_is_surface = ?5, is_wet = ?6, weather_turned = ?7, track_temp = ?8 "
        "WHERE lap_id = ?1",
        lap_id, conditions.track_grip_min, conditions.track_grip_max, conditions.rain_intensity_max,
        conditions.track_grip_is_surface, conditions.is_wet, conditions.weather_turned,
        conditions.track_temp);
}

Result<> exclude_lap_from_coaching(Database& db, std::int64_t lap_id, std::string_view reason,
                                   std::uint8_t sector_mask) {
    return db.run(
        "UPDATE laps SET excluded_from_coaching = 1, exclusion_reason = ?2, excluded_sector_mask = ?3 "
        "WHERE lap_id = ?1",
        lap_id, reason, sector_mask);
}

Result<> mark_lap_abandoned(Database& db, std::int64_t lap_id) {
    return db.run({"UPDATE laps SET", abandoned, "WHERE lap_id = ?1"}, lap_id);
}

Result<> take_back_laps(Database& db, std::int64_t session_id, std::int32_t from_number) {
    auto transaction = TRY(db.begin());
    TRY(db.run({"UPDATE laps SET lap_time = NULL, completed_at = NULL,", abandoned,
                "WHERE session_id = ?1 AND lap_number >= ?2"},
               session_id, from_number));
    TRY(replace_lost_bests(db, "[LAP]"));
    return transaction.commit();
}

Result<std::int64_t> sweep_open_laps(Database& db, std::optional<std::int64_t> current_session) {
    return db.change({"UPDATE laps SET", abandoned, "WHERE lap_time IS NULL AND session_id IS NOT ?1",
                      "AND NOT (exclusion_reason IS 'abandoned' AND is_valid = 0)"},
                     current_session);
}

// ---- sectors ----------------------------------------------------------------------------------------------

Result<> update_lap_sector(Database& db, std::int64_t lap_id, const SectorTime& sector) {
    constexpr std::array<Sql, 3> update{"UPDATE laps SET sector_1_time = ?2 WHERE lap_id = ?1",
                                        "UPDATE laps SET sector_2_time = ?2 WHERE lap_id = ?1",
                                        "UPDATE laps SET sector_3_time = ?2 WHERE lap_id = ?1"};
    if (sector.index < 0 || sector.index > 2) return {};
    return db.run(update[static_cast<std::size_t>(sector.index)], lap_id, sector.time_ms / 1000.0);
}

Result<> clear_lap_sectors(Database& db, std::int64_t lap_id) {
    return db.run(
        "UPDATE laps SET sector_1_time = NULL, sector_2_time = NULL, sector_3_time = NULL WHERE lap_id = ?1",
        lap_id);
}

Result<std::optional<std::array<double, 3>>> get_lap_sectors(Database& db, std::int64_t lap_id) {
    const auto sectors = TRY(db.row<SectorTimes>(
        "SELECT sector_1_time, sector_2_time, sector_3_time FROM laps WHERE lap_id = ?1", lap_id));
    if (!sectors[0] || !sectors[1] || !sectors[2]) return std::nullopt;
    return std::array{*sectors[0], *sectors[1], *sectors[2]};
}

void reconcile_lap_sectors(Database& db, std::int64_t lap_id, double lap_time) {
    if (!(lap_time > 0)) return;
    const auto sectors = get_lap_sectors(db, lap_id);
    if (!sectors)
        return log.info("[LAP] CVX-4154: could not read sectors for the consistency check on lap {}: {}",
                        lap_id, sectors.error().text);
    if (!*sectors) return;
    const auto [s1, s2, s3] = **sectors;
    const auto rest_ms = saturated<std::int32_t>(std::round((lap_time - s1 - s2) * 1000));
    const double rest = rest_ms / 1000.0;
    if (!sector_times_consistent({s1, s2, s3}, lap_time) || !plausible_sector(rest, lap_time)) {
        const double sum = s1 + s2 + s3;
        if (const auto done = clear_lap_sectors(db, lap_id); !done)
            return log.info("[LAP] CVX-4154: could not clear inconsistent sectors on lap {}: {}", lap_id,
                            done.error().text);
        return log.info(
            "[LAP] CVX-4154: lap {} sectors {:.3f}+{:.3f}+{:.3f}={:.3f}s do not account for lap_time "
            "{:.3f}s (off by {:.3f}s); cleared",
            lap_id, s1, s2, s3, sum, lap_time, std::abs(sum - lap_time));
    }
    if (std::abs(rest - s3) <= 0.0005) return;
    if (const auto done = update_lap_sector(db, lap_id, {.index = 2, .time_ms = rest_ms}); !done)
        return log.info("[LAP] CVX-5981: could not reconcile S3 on lap {}: {}", lap_id, done.error().text);
    log.info("[LAP] CVX-5981: lap {} S3 {:.3f}s -> {:.3f}s so sectors sum to lap_time {:.3f}s", lap_id, s3,
             rest, lap_time);
}

// ---- the laps of a session --------------------------------------------------------------------------------

Result<std::vector<LapData>> get_session_laps(Database& db, std::int64_t session_id) {
    return db.rows<LapData>({"SELECT", lap_columns, ",", is_wet_lap,
                             "FROM laps l WHERE l.session_id = ?1 ORDER BY l.lap_number, l.lap_id"},
                            session_id);
}

Result<std::vector<LapData>> get_session_laps_for_combo(Database& db, std::int64_t session_id,
                                                        std::optional<std::string_view> layout,
                                                        const CarName& car, bool wet) {
    std::vector<LapData> laps;
    for (auto& [lap, car_of_lap] : TRY(db.rows<LapData, std::string>(
             {"SELECT", lap_columns, ",", is_wet_lap, ", IFNULL(l.car_name, s.car_name)",
              "FROM laps l JOIN sessions s USING (session_id)",
              "WHERE l.session_id = ?1 AND l.track_layout IS NULLIF(?2, '') AND", had_one_weather, "AND (",
              has_unknown_weather, "OR", is_wet_lap, "= ?3) ORDER BY l.lap_number, l.lap_id"},
             session_id, layout, wet)))
        if (lap_car_matches(db, session_id, {car_of_lap}, car)) laps.push_back(std::move(lap));
    return laps;
}

bool lap_car_matches(Database& db, std::int64_t session_id, const CarName& of_lap, const CarName& wanted) {
    if (is_known(trim(of_lap.text))) return of_lap.key() == wanted.key();
    if (db.sessions_without_a_car.insert(session_id).second)
        log.info("[SEGMENTS] session fallback accepted: session car identity unavailable");
    return true;
}

Result<std::optional<std::string>> get_lap_layout(Database& db, std::int64_t lap_id) {
    return db.first_row<std::string>("SELECT track_layout FROM laps WHERE lap_id = ?1 AND track_layout <> ''",
                                     lap_id);
}

Result<NeighbourLaps> get_neighbour_laps(Database& db, std::int64_t lap_id) {
    return db.row<NeighbourLaps>(
        "SELECT MAX(n.lap_id) FILTER (WHERE n.lap_id < ?1), MIN(n.lap_id) FILTER (WHERE n.lap_id > ?1) "
        "FROM laps l JOIN laps n USING (session_id) WHERE l.lap_id = ?1",
        lap_id);
}

Result<std::vector<TimelineLap>> get_session_lap_timeline(Database& db, std::int64_t session_id) {
    return db.rows<TimelineLap>(
        "SELECT completed_at, lap_time, visited_pit_lane FROM laps WHERE session_id = ?1 ORDER BY lap_id",
        session_id);
}

Result<SessionLapSummary> get_session_lap_summary(Database& db, std::int64_t session_id) {
    return db.row<SessionLapSummary>({"SELECT MIN(l.lap_time), AVG(l.lap_time), COUNT(*) FROM laps l",
                                      "WHERE l.session_id = ?1 AND l.visited_pit_lane = 0 AND", is_good_lap},
                                     session_id);
}

Result<std::vector<double>> get_valid_lap_times(Database& db, std::int64_t session_id,
                                                const LapRange& range) {
    return db.rows<double>(
        {"SELECT l.lap_time FROM laps l", "WHERE l.session_id = ?1 AND l.visited_pit_lane = 0 AND",
         is_good_lap, "AND (?2 IS NULL OR l.lap_number > ?2) AND (?3 IS NULL OR l.lap_number <= ?3)",
         "AND (?4 IS NULL OR", had_one_weather, "AND (", has_unknown_weather, "OR", is_wet_lap, "= ?4))",
         "AND (?5 IS NULL OR l.completed_at <= ?5)"},
        session_id, range.after, range.up_to, range.wet, range.completed_by);
}

Result<bool> session_exists(Database& db, std::int64_t session_id) {
    return db.row<bool>("SELECT EXISTS (SELECT 1 FROM sessions WHERE session_id = ?1)", session_id);
}

}
