/*
 * Takes the rows of an old file from form 26 to form 50, and fills columns that the file lacked
 * whatever its form. The table at the end mixes both kinds of step in the order they need. The
 * functions above it clear doubtful measurements, fold the spellings of a track into one key, and
 * work out values for new columns from laps, sessions and learned corners. Where the stored rows
 * do not settle a value, it stays NULL or empty, or the row is marked ambiguous. Each function
 * adds its log line after its last change, so a failure on the way leaves none.
 */
#include "base/numbers.h"
#include "base/statistics.h"
#include "base/text.h"
#include "database/corners/corner_lists.h"
#include "database/upgrade/old_names.h"
#include "database/upgrade/rename.h"
#include "database/upgrade/steps.h"
#include "names/track_identity.h"
#include "names/track_keys.h"

#include <algorithm>

namespace database {
namespace {

std::string track_identity(std::string_view name) { return names::resolve_track_alias(name).key; }

// A sector below 2.0 is cleared by itself in personal_bests, but costs a lap in laps its validity
// as a whole. Exactly 2.0 passes, and so does NULL, as a comparison with it is not true. The first
// number counts sectors, not rows: a best with two short sectors adds 2.
Result<> clear_fragment_sectors(Upgrade& upgrade) {
    std::int64_t cleared = 0;
    for (int i = 1; i <= 3; ++i)
        cleared += TRY(upgrade.db.change(Sql::assembled(
            fmt::format("UPDATE personal_bests SET best_sector_{0} = NULL WHERE best_sector_{0} < 2.0", i))));
    const std::int64_t invalid = TRY(upgrade.db.change(R"sql(
        UPDATE laps SET is_valid = 0
        WHERE is_valid = 1 AND (sector_1_time < 2.0 OR sector_2_time < 2.0 OR sector_3_time < 2.0))sql"));
    upgrade.say(
        "[DB] CVX-4023 migration v26: nulled {} fragment sector(s) in personal_bests, invalidated {} lap "
        "row(s)",
        cleared, invalid);
    return {};
}

Result<> find_corner_games(Upgrade& upgrade) {
    // Rows without a lap are left out of the update. For the others the subquery goes from lap to
    // session, and gives NULL when either is gone or the session has no game.
    const std::int64_t found = TRY(upgrade.db.change(
        R"sql(
        UPDATE corner_performance SET game = (
            SELECT s.game FROM laps l JOIN sessions s USING (session_id) WHERE l.lap_id = corner_performance.lap_id)
        WHERE lap_id IS NOT NULL)sql"));
    const auto unknown =
        TRY(upgrade.db.row<std::int64_t>("SELECT COUNT(*) FROM corner_performance WHERE game IS NULL"));
    upgrade.say(
        "[DB] CVX-3709: corner_performance.game added; {} row(s) backfilled from their session, {} left NULL "
        "(no lap link, or a session predating sessions.game)",
        found, unknown);
    return {};
}

// Rows of one track that were stored under two spellings: the better of two stays.
Result<> fold_history(Upgrade& upgrade) {
    // An unknown game matches only another unknown one: IFNULL makes both '', which differs from
    // the name of a game. So a best without a game and one with a game stay two rows, even on the
    // same track in the same car.
    constexpr Merge bests{
        .table = "personal_bests",
        .column = "track_name",
        .same =
            "q.car_name = p.car_name AND IFNULL(q.session_type, -1) = IFNULL(p.session_type, -1) AND "
            "q.is_wet = p.is_wet AND IFNULL(q.game, '') = IFNULL(p.game, '')",
        .better = "q.best_lap_time <= p.best_lap_time"};
    constexpr Merge history{
        .table = "setup_telemetry_history",
        .column = "track",
        .same =
            "q.car = p.car AND q.condition_key = p.condition_key AND IFNULL(q.game, '') = IFNULL(p.game, '')",
        .better = "q.total_laps >= p.total_laps"};
    // Renamed without a merge, so no measurement is dropped here. It takes the count of rows, not
    // of different names, because the log adds it to the renamed rows of the two merges below.
    std::int64_t folded =
        TRY(rename_values(upgrade.db, "corner_performance", "track_name", stored_track_key)).rows;
    std::int64_t dropped = 0;
    for (const Merge& merge : {bests, history}) {
        const Merged merged = TRY(merge_values(upgrade.db, merge, stored_track_key));
        folded += merged.renamed;
        dropped += merged.dropped();
    }
    upgrade.say(
        "[DB] CVX-3707 migration v29: folded {} history row(s) onto canonical track keys; {} duplicate(s) "
        "removed where two spellings held the same key",
        folded, dropped);
    return {};
}

Result<> fold_session_tracks(Upgrade& upgrade) {
    const Renamed renamed =
        TRY(rename_values(upgrade.db, "sessions", "track_name", [](std::string_view name) {
            // A name is looked up only when stored_track_key gives the same text as folding its
            // accents. Any other name is returned as it is, and since its key then equals its
            // present value, the row does not change.
            return stored_track_key(name) == names::fold_name_accents(name) ? track_identity(name)
                                                                            : std::string(name);
        }));
    upgrade.say("[DB] CVX-3707 migration v30: folded {} session row(s) onto one spelling per circuit",
                renamed.rows);
    return {};
}

Result<> fold_goal_tracks(Upgrade& upgrade) {
    const Merged merged = TRY(merge_values(upgrade.db, goals_by_track, stored_track_key));
    upgrade.say(
        "[DB] CVX-5056 migration v34: re-keyed user_goals to canonical track ids ({} rows -> {} kept, {} "
        "superseded)",
        merged.kept + merged.dropped(), merged.kept, merged.dropped());
    return {};
}

// ---- 38: how fast a setup was driven, from the laps of its session ---------------------------------------

Result<std::vector<double>> valid_lap_times(Database& db, std::int64_t session_id, bool wet) {
    // Picks the laps that match the wanted weather. A lap with neither grip nor rain reading
    // counts for both. If the grip is marked as surface and known, it decides alone; otherwise
    // rain from 1 or grip from 5 makes the lap wet. So grip 3 with rain 2 is dry when the grip is
    // marked as surface, and wet when it is not.
    return db.readable_rows<double>(R"sql(
        SELECT lap_time FROM laps
        WHERE session_id = ?1 AND is_valid = 1 AND excluded_from_coaching = 0 AND visited_pit_lane = 0 AND lap_time > 0
            AND ((track_grip_max IS NULL AND rain_intensity_max IS NULL)
                 OR ?2 = CASE WHEN track_grip_is_surface = 1 AND track_grip_max IS NOT NULL THEN track_grip_max >= 5
                              ELSE IFNULL(rain_intensity_max, 0) >= 1 OR IFNULL(track_grip_max, 0) >= 5 END))sql",
                                    session_id, wet);
}

Result<> find_setup_pace(Upgrade& upgrade) {
    Database& db = upgrade.db;
    // Takes only driven setups that have an average but no median yet, so rows that were filled
    // before keep their values. The list is read in full before the loop starts to update the same
    // table.
    const auto snapshots = TRY(db.readable_rows<std::int64_t, std::string, std::string>(
        {"SELECT id, session_id, weather FROM setup_snapshots WHERE is_proposal = 0",
         "AND avg_lap_time IS NOT NULL AND median_lap_time IS NULL AND session_id IS NOT NULL"}));
    std::size_t found = 0;
    for (const auto& [id, session, weather] : snapshots) {
        // Snapshots hold the session as text. One that is not a number has no laps to look up, so
        // it is skipped and keeps NULL, as is a snapshot whose laps give no spread. Both still
        // count in the total that is logged.
        const auto session_id = number_from<std::int64_t>(session);
        if (!session_id) continue;
        const auto pace =
            robust_spread(TRY(valid_lap_times(db, *session_id, equal_ignoring_ascii_case(weather, "wet"))));
        if (!pace) continue;
        TRY(db.run("UPDATE setup_snapshots SET median_lap_time = ?2, lap_spread = ?3 WHERE id = ?1", id,
                   pace->median, pace->spread));
        ++found;
    }
    upgrade.say(
        "[DB] CVX-5956 migration v38: setup_snapshots gained median_lap_time and lap_spread, recomputed from "
        "laps for {} of {} finalized row(s); the rest stay NULL and rank under the legacy margin",
        found, snapshots.size());
    return {};
}

// ---- 44 to 46: corners learned for one simulator and layout -----------------------------------------

// The one simulator in which the corners of a track were learned, or '' when there are several.
constexpr std::string_view only_game_of_track =
    R"sql(
    IFNULL((SELECT MIN(e.game) FROM learned_corner_epochs e WHERE e.track_name = l.track_name AND e.game != ''
            HAVING COUNT(DISTINCT e.game) = 1), ''))sql";

Result<> key_learned_corners_by_game(Upgrade& upgrade) {
    Database& db = upgrade.db;
    std::int64_t unknown = 0;
    // Each table is asked about its own column, so games that a file already holds are not
    // overwritten. The update must call its table l, the name that only_game_of_track refers to.
    // Epochs with '' and one game give that game; epochs with two games give ''.
    if (upgrade.lacks("learned_corners.game")) {
        TRY(db.run({"UPDATE learned_corners AS l SET game =", only_game_of_track}));
        unknown = TRY(db.row<std::int64_t>("SELECT COUNT(*) FROM learned_corners WHERE game = ''"));
    }
    if (upgrade.lacks("learned_corner_laps.game"))
        TRY(db.run({"UPDATE learned_corner_laps AS l SET game =", only_game_of_track}));
    // The insert copies from the very rows that the delete removes, so it has to run first. A
    // track learned in layouts 'gp' and 'short' gets an epoch for each, with the old date, and
    // loses the one with layout ''. That one stays if corners without a layout were learned too,
    // or if the track has no learned corners at all.
    if (upgrade.lacks("learned_corner_epochs.layout"))  // one for each layout that was learned
        TRY(db.run_script(R"sql(
            INSERT OR IGNORE INTO learned_corner_epochs (track_name, game, layout, first_learned_at)
                SELECT DISTINCT e.track_name, e.game, l.layout, e.first_learned_at
                FROM learned_corner_epochs e JOIN learned_corners l ON l.track_name = e.track_name;
            DELETE FROM learned_corner_epochs AS e
            WHERE layout = '' AND EXISTS (SELECT 1 FROM learned_corners l WHERE l.track_name = e.track_name)
                AND NOT EXISTS (SELECT 1 FROM learned_corners l WHERE l.track_name = e.track_name AND l.layout = ''))sql"));
    upgrade.say(
        "[DB] CVX-6154 migration v44: learned corners keyed per sim ({} row(s) with no single sim to "
        "attribute them to, kept with game '' and loaded for none), epochs per layout",
        unknown);
    return {};
}

Result<> mark_outcomes_of_old_corners(Upgrade& upgrade) {
    // The two updates overlap on purpose of their conditions: both need an outcome opened before
    // its corners were learned, and this one also needs it closed at or after that moment. With
    // corners learned at 20, an outcome from 10 to 30 gets both marks, one from 10 to 15 only the
    // removal, and one opened at 20 or later neither. An outcome without closed_at cannot become
    // ambiguous, since the comparison gives NULL.
    const std::int64_t ambiguous =
        TRY(upgrade.db.change({"UPDATE coaching_focus_outcomes AS o SET geometry_ambiguous = 1",
                               "WHERE geometry_ambiguous = 0 AND opened_at <", outcome_corners_learned_at,
                               "AND", outcome_corners_learned_at, "<= closed_at"}));
    const std::int64_t removed =
        TRY(upgrade.db.change({"UPDATE coaching_focus_outcomes AS o SET corner_removed_at = ?1",
                               "WHERE corner_removed_at IS NULL AND opened_at <", outcome_corners_learned_at},
                              upgrade.db.now()));
    upgrade.say(
        "[DB] CVX-6287 migration v46: focus outcomes carry their corner list, {} row(s) from before their "
        "current list marked corner removed, {} spanning a relearn marked ambiguous (none deleted)",
        removed, ambiguous);
    return {};
}

// An entry without a version is due only where its column was lacking. Its place still counts: 29
// compares personal_bests.game, which an entry before it fills. 33 relies on 29 in turn, as it
// looks for a row with a game under the same track name, which a second spelling would hide. In 28
// the escaped underscores are literal, where a bare one matches any character. 32 clears a row
// when fewer than a quarter of its laps gave a sample: 5 of 24 are cleared (20 < 24), 6 of 24
// stay.
constexpr Step steps[] = {
    {.version = 26, .run = clear_fragment_sectors},
    {.version = 27,
     .count = R"sql(
        SELECT COUNT(*) FROM setup_issues
        WHERE applied_at IS NULL AND action_json IS NOT NULL AND rules_version < 4)sql",
     .log = "[DB] CVX-4035 migration v27: setup_issues.rules_version added, {} un-applied recommendation(s) "
            "from an older rule generation will now be skipped at read time"},
    {.version = 28,
     .sql = R"sql(
        UPDATE setup_telemetry_history SET avg_pressure_gain_fl = 0.0, avg_pressure_gain_fr = 0.0,
            avg_pressure_gain_rl = 0.0, avg_pressure_gain_rr = 0.0
        WHERE condition_key LIKE '%\_wet\_wet' ESCAPE '\' AND (avg_pressure_gain_fl > 0.0 OR avg_pressure_gain_fr > 0.0
            OR avg_pressure_gain_rl > 0.0 OR avg_pressure_gain_rr > 0.0))sql",
     .log = "[DB] CVX-4272 migration v28: reset the learned wet pressure gain on {} history row(s); laps, "
            "sessions and every other measurement kept"},

    {.fills = "corner_performance.game", .run = find_corner_games},
    {.fills = "personal_bests.game",
     .sql = R"sql(
        UPDATE personal_bests SET game = (
            SELECT s.game FROM laps l JOIN sessions s USING (session_id) WHERE l.lap_id = personal_bests.lap_id))sql",
     .log = "[DB] CVX-3709: personal_bests.game added and folded into the unique index; {} row(s) backfilled "
            "from their session"},
    {.fills = "laps.track_layout", .log = "[DB] CVX-5678: laps.track_layout added, existing rows left NULL"},
    {.fills = "personal_bests.track_layout",
     .log = "[DB] CVX-5678: personal_bests.track_layout added and folded into the unique index, existing "
            "rows left NULL"},
    {.fills = "setup_telemetry_history.game",
     .count = "SELECT COUNT(*) FROM setup_telemetry_history",
     .log =
         "[DB] CVX-3709: setup_telemetry_history rebuilt with a game column and a unique index over "
         "IFNULL(game, ''); {} row(s) carried over, all with game NULL (no session link to backfill from)"},
    {.fills = "setup_telemetry_history.track_layout",
     .log = "[DB] CVX-5758: setup_telemetry_history.track_layout added, existing rows left NULL"},

    {.version = 29, .run = fold_history},
    {.version = 30, .run = fold_session_tracks},
    {.version = 31, .log = "[DB] CVX-4800 migration v31: setup_issues.skip_count and last_skip_reason added"},
    {.version = 32,
     .sql = R"sql(
        UPDATE setup_telemetry_history
        SET avg_fuel_per_lap = 0.0, min_fuel_per_lap = 0.0, max_fuel_per_lap = 0.0, fuel_consumption_samples = 0
        WHERE fuel_consumption_samples > 0 AND total_laps > 0 AND fuel_consumption_samples * 4 < total_laps)sql",
     .log = "[DB] CVX-4778 migration v32: cleared fuel history on {} row(s) whose samples reached the 10 L "
            "per-lap cap"},
    {.version = 33,
     .sql = R"sql(
        DELETE FROM setup_telemetry_history AS h WHERE game IS NULL AND EXISTS (
            SELECT 1 FROM setup_telemetry_history known
            WHERE known.car = h.car AND known.track = h.track AND known.condition_key = h.condition_key
                AND known.game IS NOT NULL))sql",
     .log = "[DB] CVX-4865 migration v33: retired {} superseded game-NULL setup_telemetry_history row(s) "
            "whose totals the game-stamped row already carries"},
    {.version = 34, .run = fold_goal_tracks},
    {.version = 35,
     .fills = "setup_issues.evaluated_at",
     .sql = "UPDATE setup_issues SET evaluated_at = created_at WHERE evaluated_at IS NULL AND skip_count > 0",
     .log = "[DB] CVX-5094 migration v35: setup_issues.evaluated_at added, {} row(s) backfilled from a "
            "recorded export skip"},
    {.version = 36,
     .log = "[DB] CVX-5304 migration v36: setup_telemetry_history gained the six aid-free balance columns "
            "(legacy rows stay NULL)"},
    {.version = 37, .log = "[DB] CVX-5953 migration v37: setup_issues.superseded_at added"},
    {.version = 38, .fills = "setup_snapshots.median_lap_time", .run = find_setup_pace},
    {.version = 39, .log = "[DB] CVX-6036 migration v39: setup_issues.applied_filed added"},
    {.version = 40,
     .log = "[DB] CVX-6043 migration v40: setup_telemetry_history.aid_rates_debounced added (legacy rows "
            "stay NULL, their TC/ABS rates are ignored)"},
    {.version = 41,
     .log = "[DB] CVX-6111 migration v41: setup_snapshots.zero_quads_recorded added (legacy rows stay NULL)"},
    {.version = 42, .log = "[DB] CVX-6209 migration v42: laps.car_name added (legacy rows stay NULL)"},
    {.version = 43, .log = "[DB] CVX-6194 migration v43: focus and session loss evidence added"},
    {.version = 44, .fills = "learned_corners.game", .run = key_learned_corners_by_game},
    {.version = 45,
     .fills = "coaching_session_cause_losses.geometry_ambiguous",
     .sql = R"sql(
        UPDATE coaching_session_cause_losses AS c SET geometry_ambiguous = 1
        WHERE geometry_epoch IS NULL AND geometry_ambiguous = 0 AND EXISTS (
            SELECT 1 FROM sessions s JOIN learned_corners lc ON lc.track_name = c.track
                AND lc.layout = IFNULL(c.layout, '') AND (lc.game = '' OR s.game IS NULL OR s.game = lc.game)
            WHERE s.session_id = c.session_id AND s.started_at < lc.learned_at
                AND (SELECT MAX(l.completed_at) FROM laps l WHERE l.session_id = s.session_id) > lc.learned_at))sql",
     .log = "[DB] CVX-6285 migration v45: cause-loss rows carry their corner list, {} row(s) spanning a "
            "relearn marked ambiguous (none deleted)"},
    {.version = 46,
     .fills = "coaching_focus_outcomes.geometry_ambiguous",
     .run = mark_outcomes_of_old_corners},
    {.version = 47, .fills = "driver_struggle_areas.game", .run = find_struggle_games},
    {.version = 48, .run = move_reader_spellings},
    {.version = 49, .run = fold_struggle_tracks},
    {.version = 50,
     .log = "[DB] CVX-6354 migration v50: sessions.imported_reference added (every existing row reads 0)"},

    {.fills = "tire_pressure_references.game",
     .count = "SELECT COUNT(*) FROM tire_pressure_references",
     .log =
         "[DB] CVX-4890: tire_pressure_references rebuilt with a game column and a unique index over "
         "IFNULL(game, ''); {} row(s) carried over, all with game NULL (no session link to backfill from)"},
    {.fills = "setup_issues.pass_index", .log = "[DB] CVX-4216: setup_issues.pass_index added"},
    {.fills = "setup_snapshots.is_proposal",
     .count = "SELECT COUNT(*) FROM setup_snapshots",
     .log = "[DB] CVX-4216: setup_snapshots rebuilt with is_proposal; driven and proposed setups no longer "
            "share a row; {} row(s) carried over"},
    {.fills = "laps.is_wet", .log = "[DB] laps.is_wet added (legacy rows stay NULL)"},
    {.fills = "pressure_decisions.session_id", .log = "[DB] CVX-4973: pressure_decisions.session_id added"},
};

}

// The array is local to this file and is reached from outside through this span, whose length
// follows the number of entries. constinit has the compiler check that it is set before any
// start-up code runs.
constinit const std::span<const Step> steps_26_50 = steps;

}
