/*
 * Stores the coach's tips and reads them back for single sessions, for a car on a track and across
 * everything driven. A tip enters through insert_coaching_tip, whose answer carries the id that
 * mark_tip_played or mark_tip_skipped later needs to settle its status. Queries that return whole
 * tips select a constant 0 as coaching level and pass their rows through as_shown, which fills in
 * today's level. Rejected tips stay in the table, but the reading queries here leave them out. The
 * statistics and the problem corners are counted in SQL from the same rows, so a change of status
 * shows in them at once.
 */
#include "database/coaching/tips.h"

#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"

namespace database {

// A row starts without played_time and skip_reason; the two mark functions fill these in when they
// change the status. The second index starts with session_id as well, so it serves lookups of
// categories within a session, not of a category over all sessions.
constinit const Sql tips_tables = R"sql(
CREATE TABLE IF NOT EXISTS coaching_tips (
    tip_id INTEGER PRIMARY KEY AUTOINCREMENT,
    session_id INTEGER NOT NULL,
    lap_number INTEGER,
    category TEXT,  -- "base" or "base:more"
    coaching_level INTEGER NOT NULL,
    priority INTEGER NOT NULL,
    text TEXT NOT NULL,
    reason TEXT,
    corner_label TEXT,  -- a name such as "T7"
    fingerprint INTEGER NOT NULL,
    status TEXT NOT NULL DEFAULT 'queued',  -- then played, skipped or rejected
    skip_reason TEXT,
    enqueue_time REAL NOT NULL,  -- on the queue's clock
    played_time REAL,
    created_at INTEGER NOT NULL,
    FOREIGN KEY (session_id) REFERENCES sessions(session_id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_coaching_tips_session ON coaching_tips(session_id);
CREATE INDEX IF NOT EXISTS idx_coaching_tips_category ON coaching_tips(session_id, category);
)sql";

namespace {

// CoachingTipRow
constexpr std::string_view columns = R"sql(
    ct.tip_id, ct.session_id, ct.lap_number, ct.category, 0, ct.priority, ct.text, ct.reason, ct.corner_label,
    ct.fingerprint, ct.status, ct.skip_reason, ct.enqueue_time, ct.played_time, ct.created_at)sql";

// Of track ?1, car ?2 and game ?3
constexpr std::string_view tips_of_a_car_on_a_track = R"sql(
    coaching_tips ct JOIN sessions s USING (session_id) WHERE s.track_name = ?1
    AND s.car_name IN (SELECT value FROM json_each(?2))
    AND (?3 IS NULL OR s.game IS NULL OR s.game = ?3) AND ct.status <> 'rejected')sql";

// Works for both row types, since each has a category, a coaching level and a reason. Rows must
// pass through here before they leave this code: until then their level is the 0 of the query and
// their reason may be evidence.
template <class Tip>
Result<std::vector<Tip>> as_shown(Result<std::vector<Tip>> tips, LevelOfCategory level) {
    if (!tips) return tips;
    for (Tip& tip : *tips) {
        // A copy used for the lookup alone: a tip without a category gets the level of "unknown",
        // but its own category stays empty for the caller.
        const std::string category = tip.category.value_or("unknown");
        tip.coaching_level = level(category);
        // insert_coaching_tip writes evidence and reason into one column, so on reading the
        // category's prefix has to tell them apart. "loop_action:L1" loses its reason here, while
        // a category such as "braking" keeps it.
        if (category.starts_with("loop_")) tip.reason.reset();  // the corner coach's evidence
    }
    return tips;
}

}

// The tip is taken by value, filled in and handed back, so the caller's own copy has neither id
// nor time. Whatever created_at it brought is overwritten. A played_time is not among the stored
// columns; that is left to mark_tip_played.
Result<CoachingTipRow> insert_coaching_tip(Database& db, CoachingTipRow tip) {
    tip.created_at = db.now();
    // Evidence takes precedence: a tip that has both evidence and a reason is stored with the
    // evidence, and its reason survives only in the returned struct.
    tip.tip_id = TRY(db.insert(
        "INSERT INTO coaching_tips (session_id, lap_number, category, coaching_level, priority, text, "
        "reason, "
        "corner_label, fingerprint, status, skip_reason, enqueue_time, created_at) "
        "VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13)",
        tip.session_id, tip.lap_number, tip.category, tip.coaching_level, tip.priority, tip.text,
        tip.evidence ? tip.evidence : tip.reason, tip.corner_label, tip.fingerprint, tip.status,
        tip.skip_reason, tip.enqueue_time, tip.created_at));
    return tip;
}

// Overwrites the queued text, so later readers see what was said and not what was planned. An id
// that is not in the table matches no row and changes nothing. The former status is not checked.
Result<> mark_tip_played(Database& db, std::int64_t tip_id, double played_time, std::string_view text) {
    return db.run("UPDATE coaching_tips SET status = 'played', played_time = ?1, text = ?2 WHERE tip_id = ?3",
                  played_time, text, tip_id);
}

// Leaves the text as it was queued. The reason given here goes to skip_reason, apart from the
// reason column, which says why the tip was made.
Result<> mark_tip_skipped(Database& db, std::int64_t tip_id, std::string_view reason) {
    return db.run("UPDATE coaching_tips SET status = 'skipped', skip_reason = ?1 WHERE tip_id = ?2", reason,
                  tip_id);
}

// Besides rejected tips, tip_is_shown drops those written when a later session was about to begin.
// With this session started at 1000 and the next at 2000, a tip created at 1997 is shown and one
// at 1998 is not. Should the later session have a start of 900, before this one's, it hides
// nothing. Tips with the same created_at are ordered by the queue's clock, then by id.
Result<std::vector<CoachingTipRow>> get_session_coaching_tips(Database& db, std::int64_t session_id,
                                                              LevelOfCategory level) {
    return as_shown(
        db.rows<CoachingTipRow>({"SELECT", columns, "FROM coaching_tips ct WHERE ct.session_id = ?1 AND",
                                 tip_is_shown, "ORDER BY ct.created_at, ct.enqueue_time, ct.tip_id"},
                                session_id),
        level);
}

// Queued and skipped tips are included, unlike in get_all_coaching_tips. The names of the car go
// in as a JSON array, which json_each unfolds into the list for IN. Without a game the condition
// on it is always true.
Result<std::vector<CoachingTipRow>> get_coaching_tips_for_track_car(Database& db, const TrackName& track,
                                                                    const CarName& car,
                                                                    std::optional<std::string_view> game,
                                                                    LevelOfCategory level) {
    return as_shown(db.rows<CoachingTipRow>({"SELECT", columns, "FROM", tips_of_a_car_on_a_track,
                                             "ORDER BY ct.created_at DESC, ct.tip_id DESC LIMIT 200"},
                                            track.text, TRY(names_of_car(db, car.text)), game),
                    level);
}

// Queued tips do not appear, whatever include_skipped says. This query has its own select list,
// because its row type lacks some columns and adds three of the session; the list follows the
// order of the fields in the type's description, with 0 in the place of the level.
Result<std::vector<CoachingTipWithContext>> get_all_coaching_tips(Database& db, std::int64_t limit,
                                                                  bool include_skipped,
                                                                  LevelOfCategory level) {
    return as_shown(db.rows<CoachingTipWithContext>(R"sql(
        SELECT ct.tip_id, ct.session_id, ct.lap_number, ct.category, 0, ct.priority, ct.text, ct.reason,
            ct.corner_label, ct.status, ct.created_at, s.track_name, s.car_name, s.started_at
        FROM coaching_tips ct JOIN sessions s USING (session_id)
        WHERE ct.status = 'played' OR (?2 AND ct.status = 'skipped')
        ORDER BY ct.created_at DESC, ct.tip_id DESC LIMIT ?1)sql",
                                                    at_most(limit), include_skipped),
                    level);
}

// Sessions without a tip that counts are removed before the grouping, so the order goes by the
// latest session that has tips, not by the latest drive. Sessions without a game form a group of
// their own for their track and car.
Result<std::vector<TrackCarGame>> get_tracks_with_tips(Database& db) {
    return db.rows<TrackCarGame>(R"sql(
        SELECT track_name, car_name, game FROM sessions s WHERE EXISTS (
            SELECT 1 FROM coaching_tips ct WHERE ct.session_id = s.session_id AND ct.status <> 'rejected')
        GROUP BY track_name, car_name, game ORDER BY MAX(started_at) DESC)sql");
}

// Counting without GROUP BY gives one row even for a session without tips, so an unknown session
// has zeros and no categories instead of an error.
Result<CoachingTipStats> get_coaching_tip_stats(Database& db, std::int64_t session_id) {
    const auto [total, played, skipped] = TRY(db.row<std::array<std::int32_t, 3>>(R"sql(
        SELECT COUNT(*), COUNT(*) FILTER (WHERE status = 'played'), COUNT(*) FILTER (WHERE status = 'skipped')
        FROM coaching_tips WHERE session_id = ?1 AND status <> 'rejected')sql",
                                                                                  session_id));
    // The added colon makes sure that instr finds one: "braking" is searched as "braking:", the
    // colon is at 8 and the first 7 characters remain. "loop_action:L1" is cut to "loop_action".
    // The third number counts full categories, so two tips on L1 and one on L2 give 3 tips and 2
    // categories. Tips without a category are left out here but are part of the total.
    auto by_category = TRY(db.readable_rows<JsonText>(R"sql(
        SELECT json_array(base, COUNT(*), COUNT(DISTINCT category)) FROM (
            SELECT category, substr(category, 1, instr(category || ':', ':') - 1) AS base FROM coaching_tips
            WHERE session_id = ?1 AND typeof(category) = 'text' AND status <> 'rejected')
        GROUP BY base ORDER BY COUNT(*) DESC LIMIT 10)sql",
                                                      session_id));
    // What is neither played nor skipped counts as queued: 12 tips with 7 played and 3 skipped
    // leave 2.
    return CoachingTipStats{total, played, skipped, total - played - skipped, std::move(by_category)};
}

// Counts in two steps, first by corner and category, then by corner. A corner with 4 tips on
// braking, 3 on throttle and 2 without category has 9 tips and braking on top; if none of its tips
// has a category, the top one is empty.
Result<std::vector<TopProblemCorner>> get_top_problem_corners(Database& db, const TrackName& track,
                                                              const CarName& car, std::int64_t limit,
                                                              std::optional<std::string_view> game,
                                                              std::optional<std::string_view> layout) {
    // DENSE_RANK gives the tips of one session the same number and leaves no gaps, so "session <=
    // 10" means ten sessions and not ten tips. The ranks are given after the WHERE, so a session
    // without a labelled corner takes no place among the ten. The session id in the order keeps
    // two sessions with the same start apart.
    return db.rows<TopProblemCorner>(
        {"WITH all_said AS (SELECT ct.corner_label AS label, ct.category,",
         "DENSE_RANK() OVER (ORDER BY s.started_at DESC, s.session_id DESC) AS session FROM",
         tips_of_a_car_on_a_track, "AND (?5 IS NULL OR IFNULL(", layout_of_session, R"sql(, '') = ?5)
            AND ct.corner_label <> ''),
        said AS (SELECT label, category, COUNT(*) AS tips FROM all_said WHERE session <= 10 GROUP BY 1, 2)
        SELECT label, SUM(tips), (SELECT category FROM said here
            WHERE here.label = said.label AND category IS NOT NULL ORDER BY tips DESC LIMIT 1)
        FROM said GROUP BY label ORDER BY SUM(tips) DESC LIMIT ?4)sql"},
        track.text, TRY(names_of_car(db, car.text)), game, at_most(limit), layout);
}

}
