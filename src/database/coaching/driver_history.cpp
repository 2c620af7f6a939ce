#include "database/coaching/driver_history.h"

#include "base/numbers.h"

namespace database {

constinit const Sql driver_history_tables = R"sql(
CREATE TABLE IF NOT EXISTS driver_stats (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    first_session_date INTEGER NOT NULL,
    last_session_date INTEGER NOT NULL,
    total_sessions INTEGER NOT NULL DEFAULT 0,
    total_laps INTEGER NOT NULL DEFAULT 0,
    total_valid_laps INTEGER NOT NULL DEFAULT 0,
    total_driving_time_secs INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS driver_track_stats (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL UNIQUE,  -- as given
    first_session_date INTEGER NOT NULL,
    last_session_date INTEGER NOT NULL,
    session_count INTEGER NOT NULL DEFAULT 0,
    lap_count INTEGER NOT NULL DEFAULT 0,
    valid_lap_count INTEGER NOT NULL DEFAULT 0,
    best_lap_time REAL,
    last_pb_date INTEGER,
    last_pb_lap_time REAL,
    recent_focus_areas TEXT  -- of old files; nothing uses it
);
CREATE INDEX IF NOT EXISTS idx_driver_track_stats_track ON driver_track_stats(track_name);
)sql";

namespace {

constexpr std::string_view days_since = "(?1 - last_session_date) / 86400";

// DriverTrackStats
constexpr std::string_view track_columns =
    "track_name, first_session_date, last_session_date, session_count, lap_count, valid_lap_count, "
    "best_lap_time, "
    "last_pb_date, last_pb_lap_time";

}

Result<DriverStats> get_driver_stats(Database& db) {
    const auto stats = TRY(db.first_row<DriverStats>(
        "SELECT first_session_date, last_session_date, total_sessions, total_laps, total_valid_laps, "
        "total_driving_time_secs FROM driver_stats"));
    return stats.value_or(DriverStats{.first_session_date = db.now(), .last_session_date = db.now()});
}

Result<std::optional<DriverTrackStats>> get_track_stats(Database& db, const TrackName& track) {
    return db.first_row<DriverTrackStats>(
        {"SELECT", track_columns, "FROM driver_track_stats WHERE track_name = ?1"}, track.text);
}

Result<std::int64_t> days_since_last_session(Database& db) {
    return TRY(db.first_row<std::int64_t>({"SELECT", days_since, "FROM driver_stats"}, db.now())).value_or(0);
}

Result<std::optional<std::int64_t>> days_since_track_visit(Database& db, const TrackName& track) {
    return db.first_row<std::int64_t>({"SELECT", days_since, "FROM driver_track_stats WHERE track_name = ?2"},
                                      db.now(), track.text);
}

// A clock that was behind makes no evening the last one. Dates in the future are mended elsewhere.
Result<DriverStats> record_driver_session(Database& db) {
    TRY(
        db.run("INSERT INTO driver_stats (id, first_session_date, last_session_date, total_sessions) "
               "VALUES (1, ?1, ?1, 1) ON CONFLICT (id) DO UPDATE SET "
               "last_session_date = MAX(last_session_date, ?1), total_sessions = total_sessions + 1",
               db.now()));
    return get_driver_stats(db);
}

Result<DriverTrackStats> record_track_session(Database& db, const TrackName& track) {
    return db.row<DriverTrackStats>(
        {"INSERT INTO driver_track_stats (track_name, first_session_date, last_session_date, session_count)",
         "VALUES (?1, ?2, ?2, 1) ON CONFLICT (track_name) DO UPDATE SET",
         "last_session_date = MAX(last_session_date, ?2), session_count = session_count + 1 RETURNING",
         track_columns},
        track.text, db.now());
}

Result<> rename_track(Database& db, const TrackName& before, const TrackName& now,
                      const std::optional<std::string>& layout) {
    TRY(db.run("UPDATE OR IGNORE driver_track_stats SET track_name = ?2 WHERE track_name = ?1", before.text,
               now.text));
    TRY(db.run("UPDATE OR IGNORE personal_bests SET track_name = ?2, track_layout = ?3 WHERE track_name = ?1",
               before.folded(), now.folded(), layout));
    TRY(
        db.run("UPDATE laps SET track_layout = ?2 WHERE session_id IN (SELECT session_id FROM sessions "
               "WHERE track_name = ?1)",
               before.text, layout));
    return db.run("UPDATE sessions SET track_name = ?2 WHERE track_name = ?1", before.text, now.text);
}

Result<> record_driver_lap(Database& db, const DrivenLap& lap) {
    const auto seconds = lap.time_counts ? saturated<std::int64_t>(lap.lap_time) : 0;
    return db.run(
        "INSERT INTO driver_stats (id, first_session_date, last_session_date, total_laps, total_valid_laps, "
        "total_driving_time_secs) VALUES (1, ?1, ?1, 1, ?2, ?3) ON CONFLICT (id) DO UPDATE SET "
        "total_laps = total_laps + 1, total_valid_laps = total_valid_laps + ?2, "
        "total_driving_time_secs = total_driving_time_secs + ?3",
        db.now(), lap.is_valid, seconds);
}

Result<DriverTrackStats> record_track_lap(Database& db, const TrackName& track, const DrivenLap& lap) {
    const auto before = TRY(get_track_stats(db, track));
    const bool is_best = lap.is_valid && lap.time_counts
                         && (!before || !before->best_lap_time || lap.lap_time < *before->best_lap_time);
    const auto best = is_best ? std::optional(lap.lap_time) : std::nullopt;
    return db.row<DriverTrackStats>(
        {"INSERT INTO driver_track_stats (track_name, first_session_date, last_session_date, lap_count,",
         "valid_lap_count, best_lap_time, last_pb_date, last_pb_lap_time) VALUES (?1, ?2, ?2, 1, ?3, ?4, ?5, "
         "?4)",
         "ON CONFLICT (track_name) DO UPDATE SET lap_count = lap_count + 1, valid_lap_count = "
         "valid_lap_count + ?3,",
         "best_lap_time = IFNULL(?4, best_lap_time), last_pb_date = IFNULL(?5, last_pb_date),",
         "last_pb_lap_time = IFNULL(?4, last_pb_lap_time) RETURNING", track_columns},
        track.text, db.now(), lap.is_valid, best, is_best ? std::optional(db.now()) : std::nullopt);
}

}
