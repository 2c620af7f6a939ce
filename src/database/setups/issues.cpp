/*
 * Stores setup problems as rows of setup_issues and moves them through their life with guarded
 * UPDATEs. No column names the state: it is read from which of applied_at, unachievable_at and
 * superseded_at are NULL, and a row with all three NULL is pending. Rows enter through
 * insert_setup_issue, directly or by way of file_driver_request, and nothing here deletes them. An
 * application takes two writes, mark_issue_applied for the state and record_applied_change for the
 * values, and clear_issue_applied wipes both. The queries by car and track share one fragment that
 * takes ?1 to ?3, so their own parameters start at ?4.
 */
#include "database/setups/issues.h"

#include "database/driving/car_models.h"
#include "database/setups/snapshots.h"
#include "names/track_identity.h"

namespace database {

// IF NOT EXISTS leaves a table that is already there as it is, so a column added to this text does
// not reach an existing database. The unique index at the end decides what counts as the same
// issue: insert_setup_issue relies on it to ignore repeats, and file_driver_request to find a
// place taken. All its columns are NOT NULL, since SQLite treats NULLs in a unique index as
// different and would let repeats through.
constinit const Sql issues_tables = R"sql(
CREATE TABLE IF NOT EXISTS setups (
    setup_id INTEGER PRIMARY KEY AUTOINCREMENT,
    name TEXT NOT NULL,
    game TEXT NOT NULL,
    car_name TEXT NOT NULL,
    track_name TEXT NOT NULL,
    source TEXT NOT NULL DEFAULT 'imported',
    file_path TEXT,
    notes TEXT,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    ambient_temp REAL,
    track_temp REAL,
    pressure_fl REAL,
    pressure_fr REAL,
    pressure_rl REAL,
    pressure_rr REAL,
    tc_level INTEGER,
    tc2_level INTEGER,
    abs_level INTEGER,
    ecu_map INTEGER,
    brake_bias REAL,
    arb_front INTEGER,
    arb_rear INTEGER,
    preload INTEGER,
    camber_fl REAL,
    camber_fr REAL,
    camber_rl REAL,
    camber_rr REAL,
    toe_fl REAL,
    toe_fr REAL,
    toe_rl REAL,
    toe_rr REAL,
    ride_height_front REAL,
    ride_height_rear REAL,
    splitter INTEGER,
    rear_wing INTEGER,
    fuel_load REAL,
    tyre_compound INTEGER,
    UNIQUE (game, car_name, track_name, name)
);
CREATE INDEX IF NOT EXISTS idx_setups_car_track ON setups(game, car_name, track_name);
CREATE INDEX IF NOT EXISTS idx_setups_conditions
    ON setups(game, car_name, track_name, ambient_temp, track_temp);

CREATE TABLE IF NOT EXISTS setup_issues (
    issue_id INTEGER PRIMARY KEY AUTOINCREMENT,
    session_id INTEGER NOT NULL,
    setup_id INTEGER,
    issue_type TEXT NOT NULL,
    severity TEXT NOT NULL,  -- low, medium, high or critical
    category TEXT NOT NULL,
    affected_area TEXT NOT NULL,
    description TEXT NOT NULL,  -- in the language of that day, as the next
    recommendation TEXT NOT NULL,
    telemetry_evidence TEXT,
    created_at INTEGER NOT NULL,
    acknowledged INTEGER DEFAULT 0,
    unachievable_at INTEGER,  -- the parameter stood at its limit already
    rules_version INTEGER NOT NULL DEFAULT 0,
    skip_count INTEGER NOT NULL DEFAULT 0,  -- exports in a row that refused it
    last_skip_reason TEXT,
    evaluated_at INTEGER,
    superseded_at INTEGER,
    confidence INTEGER NOT NULL DEFAULT 0,
    lap_number INTEGER,
    applied_at INTEGER,
    applied_to_setup TEXT,
    source TEXT NOT NULL DEFAULT 'telemetry',
    action_json TEXT,
    applied_session_id INTEGER,
    applied_action_json TEXT,
    applied_parameter TEXT,
    applied_before REAL,
    applied_after REAL,
    applied_clamped INTEGER,
    applied_range_min REAL,
    applied_range_max REAL,
    applied_filed INTEGER,
    pass_index INTEGER NOT NULL DEFAULT 0,  -- five laps each
    FOREIGN KEY (session_id) REFERENCES sessions(session_id),
    FOREIGN KEY (setup_id) REFERENCES setups(setup_id)
);
CREATE INDEX IF NOT EXISTS idx_setup_issues_session ON setup_issues(session_id);
CREATE INDEX IF NOT EXISTS idx_setup_issues_type ON setup_issues(issue_type, category);
CREATE UNIQUE INDEX IF NOT EXISTS idx_setup_issues_unique_per_pass
    ON setup_issues(session_id, source, issue_type, category, affected_area, pass_index);
)sql";

namespace {

// Of car ?1 and track ?2 in game ?3: two games may call a car the same. Old sessions do not name theirs.
constexpr std::string_view issues_of_a_car_on_a_track =
    "setup_issues i JOIN sessions s USING (session_id) WHERE s.car_name "
    "IN (SELECT value FROM json_each(?1)) AND s.track_name = ?2 "
    "AND IFNULL(s.game = ?3, 1)";

// It was applied to "practice_wet".
constexpr std::string_view is_for_the_wet = "IFNULL(i.applied_to_setup LIKE '%wet', 0)";

// The queries compare this key with sessions.track_name by plain equality, so an alias finds its
// sessions only once it is resolved here.
std::string key_of(const TrackName& track) { return names::resolve_track_alias(track.text).key; }

// The UPDATEs passed here carry their precondition in the WHERE clause, so no row changed means
// that the issue does not exist or was in the wrong state. That comes back as false, while a
// database error stays a failed Result.
template <class... Values>
Result<bool> changes(Database& db, const Sql& sql, const Values&... values) {
    return TRY(db.change(sql, values...)) > 0;
}

// Integer division groups the laps: 0 to 4 give 0, 5 to 9 give 1, and lap 12 gives 2. An issue
// without a lap number counts as lap 0 and so competes for the same unique place as one from the
// first laps.
std::int32_t pass_index(const SetupIssueRecord& issue) {
    constexpr std::int32_t laps_of_a_pass = 5;
    return issue.lap_number.value_or(0) / laps_of_a_pass;
}

}

// created_at, rules_version and pass_index are set here, so a created_at in the record has no
// effect. applied_at and applied_to_setup are taken from the record, so an issue can be filed as
// applied from the start.
Result<std::int64_t> insert_setup_issue(Database& db, const SetupIssueRecord& issue) {
    const auto ids = TRY(db.rows<std::int64_t>(
        R"sql(
        INSERT OR IGNORE INTO setup_issues (session_id, setup_id, issue_type, severity, category, affected_area,
            description, recommendation, telemetry_evidence, confidence, lap_number, applied_at, applied_to_setup,
            source, action_json, created_at, rules_version, pass_index)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?17, ?18)
        RETURNING issue_id)sql",
        issue.session_id, issue.setup_id, issue.issue_type, issue.severity, issue.category,
        issue.affected_area, issue.description, issue.recommendation, issue.telemetry_evidence,
        issue.confidence, issue.lap_number, issue.applied_at, issue.applied_to_setup, issue.source,
        issue.action_json, db.now(), setup_rules_version, pass_index(issue)));
    // An ignored insert returns no row, which becomes 0. AUTOINCREMENT ids start at 1, so 0 cannot
    // be mistaken for a new one.
    return ids.empty() ? 0 : ids.front();
}

// First tries to set the request off against the newest pending one for the same parameter in the
// other direction, in any pass of the session. With 3 pending, an opposite 1 leaves 2; an opposite
// 3 or more supersedes the row, and what is left over is not filed. SQLite works out the
// right-hand sides from the old row, so the comparison sees the amount before the subtraction.
// Evidence is compared with IS, so that two requests without any match as well.
Result<> file_driver_request(Database& db, SetupIssueRecord request) {
    // "More tc", and then "less tc": he takes a step back, and asks for none the other way.
    const std::int64_t taken_back = TRY(db.change(R"sql(
        UPDATE setup_issues SET evaluated_at = NULL,
            superseded_at = IIF(json_extract(action_json, '$.amount') > json_extract(?3, '$.amount'), NULL, ?4),
            action_json = json_set(action_json, '$.amount',
                json_extract(action_json, '$.amount') - json_extract(?3, '$.amount'))
        WHERE issue_id = (SELECT MAX(issue_id) FROM setup_issues
            WHERE session_id = ?1 AND source = ?2
                AND json_extract(action_json, '$.parameter') = json_extract(?3, '$.parameter')
                AND json_extract(action_json, '$.direction') <> json_extract(?3, '$.direction')
                AND telemetry_evidence IS ?5
                AND applied_at IS NULL AND unachievable_at IS NULL AND superseded_at IS NULL))sql",
                                                  request.session_id, request.source, request.action_json,
                                                  db.now(), request.telemetry_evidence));
    // The opposite request has absorbed this one; going on would file it a second time.
    if (taken_back > 0) return {};
    constexpr int most_rows = 20;  // the insert ignores a row that breaks any other constraint, too
    // Each round tries to insert, then to add to the row that stands in the way, then moves on to
    // a longer issue_type, which is a free place in the unique index. If "x" is already applied,
    // the request becomes "x_again", and after that "x_again_again".
    for (int row = 0; row < most_rows; ++row) {
        if (TRY(insert_setup_issue(db, request)) != 0) return {};
        // Only a pending row may grow: 2 waiting and 1 more asked for make 3. Clearing
        // evaluated_at lets mark_issues_evaluated count the row as new again, since its amount is
        // no longer the one an export looked at.
        const std::int64_t raised =
            TRY(db.change(R"sql(
            UPDATE setup_issues SET evaluated_at = NULL, action_json = json_set(action_json, '$.amount',
                json_extract(action_json, '$.amount') + json_extract(?5, '$.amount'))
            WHERE session_id = ?1 AND source = ?2 AND issue_type = ?3 AND pass_index = ?4
                AND telemetry_evidence IS ?6
                AND applied_at IS NULL AND unachievable_at IS NULL AND superseded_at IS NULL)sql",
                          request.session_id, request.source, request.issue_type, pass_index(request),
                          request.action_json, request.telemetry_evidence));
        if (raised > 0) return {};
        request.issue_type += "_again";  // the row of before is done with, and still holds its place
    }
    // Reached only when no round inserted or raised a row, so a failure here means that nothing of
    // the request was stored.
    return fail("too many requests in five laps");
}

// An id that is given twice counts once, because the first UPDATE fills evaluated_at. Applied
// issues are passed over, and an empty list gives 0. An error part way returns at once, after the
// earlier ids have been stamped.
Result<std::int64_t> mark_issues_evaluated(Database& db, std::span<const std::int64_t> issue_ids) {
    // Read once, so that all the issues of one call carry the same time.
    const std::int64_t now = db.now();
    std::int64_t changed = 0;
    for (const std::int64_t id : issue_ids)
        changed += TRY(db.change(R"sql(
            UPDATE setup_issues SET evaluated_at = ?2
            WHERE issue_id = ?1 AND evaluated_at IS NULL AND applied_at IS NULL)sql",
                                 id, now));
    return changed;
}

// The count means refusals in a row because mark_issue_applied and clear_issue_applied set it back
// to 0. The check on unachievable_at also keeps a later skip from overwriting the reason that
// mark_issue_unachievable stored, which get_changes_taken_back searches for.
Result<bool> record_issue_skip(Database& db, std::int64_t issue_id, std::string_view reason) {
    return changes(db, R"sql(
        UPDATE setup_issues SET skip_count = skip_count + 1, last_skip_reason = ?2
        WHERE issue_id = ?1 AND applied_at IS NULL AND unachievable_at IS NULL)sql",
                   issue_id, reason);
}

// Has the same guard as record_issue_skip, so a final reason is kept here too.
Result<bool> set_issue_skip_reason(Database& db, std::int64_t issue_id, std::string_view reason) {
    return changes(db, R"sql(
        UPDATE setup_issues SET last_skip_reason = ?2
        WHERE issue_id = ?1 AND applied_at IS NULL AND unachievable_at IS NULL)sql",
                   issue_id, reason);
}

// The first application wins: a second call returns false and leaves time, setup and action alone.
// `applied` fills ?3 to ?5 in the order of its description(), so the fields there and the
// placeholders here must change together.
Result<bool> mark_issue_applied(Database& db, std::int64_t issue_id, const IssueApplication& applied) {
    return changes(db, R"sql(
        UPDATE setup_issues SET applied_at = ?2, applied_to_setup = ?3, applied_session_id = ?4,
            applied_action_json = ?5, skip_count = 0, last_skip_reason = NULL
        WHERE issue_id = ?1 AND applied_at IS NULL)sql",
                   issue_id, db.now(), applied);
}

// Checks no state and reports no count, so an unknown id passes without an error and a second call
// overwrites the first. A non-NULL applied_after is what the readers take as moved_the_lever, so
// an issue that is marked applied without this call counts as one that moved nothing. `change`
// fills ?2 to ?8, its range taking both ?6 and ?7.
Result<> record_applied_change(Database& db, std::int64_t issue_id, const AppliedChange& change) {
    return db.run(R"sql(
        UPDATE setup_issues SET applied_parameter = ?2, applied_before = ?3, applied_after = ?4,
            applied_clamped = ?5, applied_range_min = ?6, applied_range_max = ?7, applied_filed = ?8
        WHERE issue_id = ?1)sql",
                  issue_id, change);
}

// Every applied_ column has to be reset, or a later application could show the values of this one.
// With a session given, a row whose applied_session_id is NULL does not match. evaluated_at and
// unachievable_at are kept, so the issue is not counted as newly evaluated, and one that was also
// unachievable stays so.
Result<bool> clear_issue_applied(Database& db, std::int64_t issue_id,
                                 std::optional<std::int64_t> session_id) {
    return changes(db, R"sql(
        UPDATE setup_issues SET applied_at = NULL, applied_to_setup = NULL, applied_session_id = NULL,
            applied_action_json = NULL, applied_parameter = NULL, applied_before = NULL, applied_after = NULL,
            applied_clamped = NULL, applied_range_min = NULL, applied_range_max = NULL, applied_filed = NULL,
            last_skip_reason = NULL, skip_count = 0
        WHERE issue_id = ?1 AND applied_at IS NOT NULL AND (?2 IS NULL OR applied_session_id = ?2))sql",
                   issue_id, session_id);
}

// applied_at is left as it is. With both times set and slower_at_matching_fuel as the reason, the
// row is a change taken back, and get_changes_taken_back finds it by exactly that. A second call
// changes nothing, so the first time and reason stand.
Result<bool> mark_issue_unachievable(Database& db, std::int64_t issue_id, std::string_view reason) {
    return changes(db, R"sql(
        UPDATE setup_issues SET unachievable_at = ?2, last_skip_reason = ?3
        WHERE issue_id = ?1 AND unachievable_at IS NULL)sql",
                   issue_id, db.now(), reason);
}

// An applied issue cannot be superseded. The row keeps its place in the unique index, so the same
// issue from the same pass is still ignored by insert_setup_issue.
Result<bool> supersede_issue(Database& db, std::int64_t issue_id) {
    return changes(db, R"sql(
        UPDATE setup_issues SET superseded_at = ?2
        WHERE issue_id = ?1 AND applied_at IS NULL AND superseded_at IS NULL)sql",
                   issue_id, db.now());
}

// Reaches the waiting requests of all sessions with this car and track, not only the current one.
// A request whose evidence is missing or has no is_wet gives NULL in the comparison, which IFNULL
// turns into a match, so it is settled in either weather.
Result<std::int64_t> settle_driver_requests(Database& db, const CarName& car, const TrackName& track,
                                            bool wet, std::string_view parameter,
                                            std::string_view direction) {
    return db.change({"UPDATE setup_issues SET superseded_at = ?6 WHERE issue_id IN (SELECT i.issue_id FROM",
                      issues_of_a_car_on_a_track, R"sql(
        AND i.source = 'driver' AND i.applied_at IS NULL AND i.superseded_at IS NULL
        AND json_extract(i.action_json, '$.parameter') = ?4
        AND json_extract(i.action_json, '$.direction') = ?5
        AND IFNULL(json_extract(i.telemetry_evidence, '$.is_wet') = ?7, 1)))sql"},
                     TRY(names_of_car(db, car.display_name())), key_of(track), db.last_game(), parameter,
                     direction, db.now(), wet);
}

// Pending issues are returned whatever their age, applied ones only from the last thirty days. IS
// NOT also works when live_session is empty: no session_id is NULL, so every row passes. The
// selected columns must keep the order of SetupIssueRecord's description(), and confidence is held
// to 0 to 255 because it is read into one byte.
Result<std::vector<SetupIssueRecord>> get_setup_issues(Database& db, const CarName& car,
                                                       const TrackName& track,
                                                       std::optional<std::int64_t> live_session) {
    // 30 times 86,400, so db.now() has to count in seconds.
    constexpr std::int64_t thirty_days = 2'592'000;
    return db.readable_rows_logged<SetupIssueRecord>(
        "[SETUP] CVX-3449 get_actionable_setup_issues: failed to map row",
        {R"sql(
        SELECT i.issue_id, i.session_id, i.setup_id, i.issue_type, i.severity, i.category, i.affected_area,
            i.description, i.recommendation, i.telemetry_evidence, i.created_at, i.acknowledged,
            MAX(0, MIN(i.confidence, 255)), i.lap_number, i.applied_at, i.applied_to_setup, i.source,
            i.action_json, s.session_type, i.applied_after IS NOT NULL, i.session_id IN)sql",
         sessions_on_another_setup, "FROM", issues_of_a_car_on_a_track, "AND", issue_rules_are_current, R"sql(
        AND i.action_json IS NOT NULL AND i.unachievable_at IS NULL AND i.superseded_at IS NULL
        AND (i.applied_at IS NULL OR i.applied_at >= ?4)
        AND (i.session_id IS NOT ?5 OR i.source = 'history' OR i.applied_at IS NOT NULL)
        ORDER BY i.created_at DESC, i.confidence DESC, i.issue_id DESC)sql"},
        TRY(names_of_car(db, car.display_name())), key_of(track), db.last_game(), db.now() - thirty_days,
        live_session);
}

// Prefers the action as it was applied to the one first proposed. Unachievable issues are
// included, without an applied_at, and sorted by the time they were given up. One that was applied
// and later taken back has both times and sorts by the first.
Result<std::vector<AppliedAction>> get_applied_setup_actions(Database& db, const CarName& car,
                                                             const TrackName& track) {
    return db.readable_rows<AppliedAction>(
        {"SELECT IFNULL(i.applied_action_json, i.action_json), i.applied_at, i.applied_after IS NOT NULL "
         "FROM",
         issues_of_a_car_on_a_track,
         "AND i.action_json IS NOT NULL AND IFNULL(i.applied_at, i.unachievable_at) IS NOT NULL",
         "ORDER BY IFNULL(i.applied_at, i.unachievable_at), i.issue_id"},
        TRY(names_of_car(db, car.display_name())), key_of(track), db.last_game());
}

// A change counts as tried once a session that started after it has a lap with a time, in the same
// car and on the same track. Laps driven later in the session in which it was applied do not
// count, because that session started earlier. The car named on the lap goes before that of its
// session.
Result<std::vector<std::string>> get_unproven_applied_actions(Database& db, const CarName& car,
                                                              const TrackName& track) {
    return db.readable_rows<std::string>(
        {"SELECT IFNULL(i.applied_action_json, i.action_json) FROM", issues_of_a_car_on_a_track, R"sql(
        AND i.action_json IS NOT NULL AND i.applied_at IS NOT NULL AND NOT EXISTS (
            SELECT 1 FROM sessions later JOIN laps l USING (session_id)
            WHERE IFNULL(l.car_name, later.car_name))sql",
         in_list_1, R"sql(
                AND later.track_name = ?2
                AND IFNULL(later.game = ?3, 1) AND later.started_at > i.applied_at AND l.lap_time IS NOT NULL)
        ORDER BY i.applied_at DESC, i.issue_id DESC)sql"},
        TRY(names_of_car(db, car.display_name())), key_of(track), db.last_game());
}

// The weather comes from the setup's name: LIKE ignores the case of ASCII letters, so
// "practice_wet" and "RACE_WET" are both wet, and a row without a name counts as dry.
Result<std::vector<ChangeTakenBack>> get_changes_taken_back(Database& db, const CarName& car,
                                                            const TrackName& track) {
    return db.readable_rows<ChangeTakenBack>(
        {"SELECT IFNULL(i.applied_action_json, i.action_json), i.applied_session_id, i.applied_at, "
         "i.unachievable_at,",
         is_for_the_wet, "FROM", issues_of_a_car_on_a_track,
         "AND i.action_json IS NOT NULL AND i.applied_at IS NOT NULL AND i.unachievable_at IS NOT NULL "
         "AND i.last_skip_reason = ?4"},
        TRY(names_of_car(db, car.display_name())), key_of(track), db.last_game(), slower_at_matching_fuel);
}

// Looks at no state, so evidence from applied, unachievable or superseded issues is returned as
// well, as long as its rules are current.
Result<std::vector<std::string>> get_history_issue_evidence(Database& db, const CarName& car,
                                                            const TrackName& track, std::string_view category,
                                                            std::int64_t except_session) {
    return db.readable_rows<std::string>(
        {"SELECT i.telemetry_evidence FROM", issues_of_a_car_on_a_track, "AND", issue_rules_are_current,
         "AND i.source = 'history' AND i.category = ?4 AND i.session_id <> ?5",
         "AND i.telemetry_evidence IS NOT NULL"},
        TRY(names_of_car(db, car.display_name())), key_of(track), db.last_game(), category, except_session);
}

// The span leaves out its start and includes its end: from 100 to 200, a change at 100 is out and
// one at 200 is in, so spans that meet do not count a change twice. The action is the one
// proposed, not the one stored on application, and may be missing. The order of the rows is not
// fixed.
Result<std::vector<IssueAction>> get_issue_actions_applied_in(Database& db, const CarName& car,
                                                              const TrackName& track, const TimeSpan& span,
                                                              bool wet) {
    return db.rows<IssueAction>({"SELECT i.issue_id, i.action_json FROM", issues_of_a_car_on_a_track,
                                 "AND i.unachievable_at IS NULL AND i.applied_at > ?4 AND i.applied_at <= ?5",
                                 "AND ?6 =", is_for_the_wet},
                                TRY(names_of_car(db, car.display_name())), key_of(track), db.last_game(),
                                span, wet);
}

// The constants 1, 0, '', 0 and NULL, and the second affected_area, fill the display fields and
// issue_title, which have no column but must be there for the row to line up with description(). A
// session type other than 0, 4 or 10 gives none. IS makes taken_back false, not NULL, for a row
// without a reason.
Result<std::vector<AppliedSetupIssue>> list_applied_setup_issues(Database& db, std::int64_t limit) {
    // applied_filed is not part of AppliedSetupIssue's description(), so it is read as a second
    // value beside the record.
    auto rows = TRY((db.rows<AppliedSetupIssue, std::optional<bool>>(
        {"SELECT i.issue_id, i.session_id, s.car_name,", model_of_session, R"sql(, s.track_name,
            CASE s.session_type WHEN 0 THEN 'practice' WHEN 4 THEN 'qualifying' WHEN 10 THEN 'race' END,
            i.applied_at, i.issue_type, i.category, i.affected_area, i.description, i.recommendation,
            i.action_json, i.telemetry_evidence, MAX(0, MIN(i.confidence, 255)), i.applied_to_setup, i.lap_number,
            i.affected_area, i.applied_parameter, i.applied_before, i.applied_after, i.applied_clamped,
            i.applied_range_min, i.applied_range_max, s.game, 1, 0, '', 0, NULL,
            i.unachievable_at IS NOT NULL AND i.last_skip_reason IS ?2, i.applied_filed
        FROM setup_issues i JOIN sessions s USING (session_id) WHERE i.applied_at IS NOT NULL
        ORDER BY i.applied_at DESC, i.issue_id DESC LIMIT ?1)sql"},
        at_most(limit), slower_at_matching_fuel)));
    std::vector<AppliedSetupIssue> issues;
    // emplace_back returns the element just added, so the flag is set on the moved record in its
    // final place.
    for (auto& [issue, filed] : rows) issues.emplace_back(std::move(issue)).applied_filed = filed;
    return issues;
}

// MIN over no rows still gives one row, holding NULL, so no match comes back as an empty optional
// and not as an error. An application at exactly `time` is not counted, and the session is the one
// it was applied in, not the one that raised the issue.
Result<std::optional<std::int64_t>> first_applied_at_after(Database& db, std::int64_t session_id,
                                                           std::int64_t time) {
    return db.row<std::optional<std::int64_t>>(R"sql(
        SELECT MIN(applied_at) FROM setup_issues
        WHERE applied_session_id = ?1 AND applied_at > ?2 AND applied_action_json IS NOT NULL)sql",
                                               session_id, time);
}

// DISTINCT is needed because the unique index also covers the category, so one pass can hold the
// same type and area more than once. An index of 2 stands for laps 10 to 14. The state does not
// matter here, and the indexes come in no fixed order.
Result<std::vector<std::int32_t>> get_issue_pass_indexes(Database& db, std::int64_t session_id,
                                                         const IssueKind& kind) {
    return db.rows<std::int32_t>(R"sql(
        SELECT DISTINCT pass_index FROM setup_issues
        WHERE session_id = ?1 AND source = 'telemetry' AND issue_type = ?2 AND affected_area = ?3)sql",
                                 session_id, kind.issue_type, kind.affected_area);
}

}
