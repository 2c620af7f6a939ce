/*
 * Keeps the mistakes of sessions as rows and reads them in two ways: one session's list in order
 * of time, and counts by kind and corner over recent sessions. Rows outlive the corner numbering
 * they were written under. A removal time marks a number that no longer holds; the list then hides
 * the number, and the counts leave the row out.
 */
#include "database/coaching/mistakes.h"

#include "database/driving/car_models.h"

namespace database {

constinit const Sql mistakes_tables = R"sql(
CREATE TABLE IF NOT EXISTS mistakes (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    session_id INTEGER NOT NULL,
    lap_id INTEGER,
    lap_number INTEGER,
    corner_number INTEGER,
    mistake_type TEXT NOT NULL,
    severity REAL NOT NULL,
    distance REAL,
    speed REAL,
    timestamp REAL NOT NULL,
    impact_magnitude REAL,
    description TEXT,
    created_at INTEGER NOT NULL,
    corner_removed_at INTEGER,
    FOREIGN KEY (session_id) REFERENCES sessions(session_id),
    FOREIGN KEY (lap_id) REFERENCES laps(lap_id)
);
CREATE INDEX IF NOT EXISTS idx_mistakes_session ON mistakes(session_id);
CREATE INDEX IF NOT EXISTS idx_mistakes_type ON mistakes(mistake_type);
CREATE INDEX IF NOT EXISTS idx_mistakes_track_car ON mistakes(session_id, mistake_type);
)sql";

// A mistake whose corner is already gone gets its own creation time as the removal time; otherwise
// the CASE has no ELSE and leaves NULL.
Result<> insert_mistake(Database& db, const Mistake& mistake) {
    return db.run(
        "INSERT INTO mistakes (session_id, lap_id, lap_number, corner_number, mistake_type, severity, "
        "distance, speed, timestamp, impact_magnitude, description, created_at, corner_removed_at) "
        "VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, CASE WHEN ?13 THEN ?12 END)",
        mistake.session_id, mistake.lap_id, mistake.lap_number, mistake.corner_number, mistake.mistake_type,
        mistake.severity, mistake.distance, mistake.speed, mistake.timestamp, mistake.impact_magnitude,
        mistake.description, db.now(), mistake.is_corner_removed);
}

Result<std::vector<MistakeRecord>> get_session_mistakes(Database& db, std::int64_t session_id) {
    // The columns must stay in the order of the record's description. The number stays in the
    // table even when it is hidden here.
    return db.rows<MistakeRecord>(R"sql(
        SELECT id, session_id, lap_id, lap_number, CASE WHEN corner_removed_at IS NULL THEN corner_number END,
            mistake_type, severity, distance, speed, timestamp, impact_magnitude, description, created_at
        FROM mistakes WHERE session_id = ?1 ORDER BY timestamp)sql",
                                  session_id);
}

// A corner counts as long as it still has its number.
Result<std::vector<MistakePattern>> get_mistake_patterns(Database& db, const TrackName& track,
                                                         const CarName& car, std::uint32_t limit) {
    // The ten sessions are chosen after the test for the car, so sessions with other cars take no
    // place. A lap's own car goes before the session's, and the LEFT JOIN keeps mistakes without a
    // lap row. A numbered corner drops out if its corners were learned in the same second or
    // later: learned at 1000, a mistake of 1000 is left out and one of 1001 counts. An unknown
    // game or lap matches any epoch's game or layout. Sessions are matched by the track's text,
    // epochs by its folded key.
    return db.rows<MistakePattern>({R"sql(
SELECT m.mistake_type, m.corner_number, COUNT(*), AVG(m.severity), SUM(m.severity)
FROM mistakes m JOIN sessions s USING (session_id) LEFT JOIN laps l USING (lap_id)
WHERE IFNULL(l.car_name, s.car_name))sql",
                                    in_list_2, R"sql(AND m.session_id IN (
    SELECT r.session_id FROM sessions r WHERE r.track_name = ?1 AND EXISTS (
        SELECT 1 FROM laps d WHERE d.session_id = r.session_id AND IFNULL(d.car_name, r.car_name))sql",
                                    in_list_2, R"sql()
    ORDER BY r.started_at DESC, r.session_id DESC LIMIT 10)
AND (m.corner_number IS NULL OR (m.corner_removed_at IS NULL AND NOT EXISTS (
    SELECT 1 FROM learned_corner_epochs e
    WHERE e.track_name = ?3 AND (e.game = '' OR s.game IS NULL OR e.game = s.game)
        AND (l.lap_id IS NULL OR e.layout = IFNULL(l.track_layout, '')) AND e.first_learned_at >= m.created_at)))
GROUP BY m.mistake_type, m.corner_number ORDER BY COUNT(*) DESC LIMIT ?4)sql"},
                                   track.text, TRY(names_of_car(db, car.display_name())), track.folded(),
                                   limit);
}

}
