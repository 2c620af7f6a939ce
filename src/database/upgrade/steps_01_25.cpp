/*
 * Brings the rows of an old file up to form 25. The table at the end lists the steps in rising
 * order: the simple ones are SQL, a count or only a log text, the others point to a function above
 * it. Those functions work through upgrade.db, pass a key function to rename_values or
 * merge_values where names change, and leave their log lines in the Upgrade. TRY ends a function
 * at the first failure, and nothing here undoes what was changed until then. Later steps build on
 * earlier ones: personal_bests gets display names in 5 and canonical keys in 9.
 */
#include "database/upgrade/old_names.h"
#include "database/upgrade/rename.h"
#include "database/upgrade/steps.h"
#include "names/car_keys.h"

#include <map>

namespace database {
namespace {

// IFNULL lets two rows without a session type match, since NULL = NULL is not true in SQL. The
// lower time wins and a tie goes to q: at 92.4 against 92.4 the row under the old name is dropped,
// while 91.8 under the old name beats 92.0 and takes over the new name.
constexpr Merge bests_by_car{.table = "personal_bests",
                             .column = "car_name",
                             .same =
                                 "q.track_name = p.track_name AND q.is_wet = p.is_wet AND "
                                 "IFNULL(q.session_type, -1) = IFNULL(p.session_type, -1)",
                             .better = "q.best_lap_time <= p.best_lap_time"};
constexpr Merge history_by_car{.table = "setup_telemetry_history",
                               .column = "car",
                               .same = "q.track = p.track AND q.condition_key = p.condition_key",
                               .better = "q.total_laps >= p.total_laps"};

std::string car_key(std::string_view car) {
    return names::canonical_content_key(names::normalize_car_display_name(car));
}

// Cars that differ only in their race number become one.
Result<> normalize_car_names(Upgrade& upgrade) {
    for (const Merge& merge : {bests_by_car, history_by_car})
        for (const auto& [from, to] :
             TRY(merge_values(upgrade.db, merge, names::normalize_car_display_name)).names)
            upgrade.say("[DB] CVX-2611 migration: {} car '{}' -> '{}'", merge.table, from, to);
    upgrade.say(
        "[DB] CVX-2611 migration: normalized car names in personal_bests and setup_telemetry_history");
    return {};
}

// A sector must take more than nothing and less than its whole lap. With a best lap of 90.0,
// sectors of 0.0 and 90.0 are cleared and 31.2 stays. A sector that is already NULL passes neither
// test, so it is not counted.
Result<> clear_impossible_sectors(Upgrade& upgrade) {
    std::array<std::int64_t, 3> cleared{};
    for (std::size_t i = 0; i < 3; ++i)
        cleared[i] = TRY(upgrade.db.change(
            Sql::assembled(fmt::format("UPDATE personal_bests SET best_sector_{0} = NULL WHERE "
                                       "best_sector_{0} <= 0.0 OR best_sector_{0} >= best_lap_time",
                                       i + 1))));
    upgrade.say("[DB] CVX-2656 migration v6: cleaned poisoned sector PBs (S1={}, S2={}, S3={})", cleared[0],
                cleared[1], cleared[2]);
    return {};
}

Result<> normalize_session_cars(Upgrade& upgrade) {
    const Renamed renamed =
        TRY(rename_values(upgrade.db, "sessions", "car_name", names::normalize_car_display_name));
    upgrade.say("[DB] CVX-2994 migration v7: normalized {} distinct sessions.car_name values",
                renamed.values);
    return {};
}

Result<> rename_brake_ducts(Upgrade& upgrade) {
    Database& db = upgrade.db;
    // A row goes when the same issue already stands under the new name: replace turns 'Front
    // Brakes' into 'Front Brake Ducts', which is then looked for in the same session, source and
    // category. This has to come before the renames, which would otherwise produce a second row
    // with the same five values.
    const std::int64_t colliding = TRY(db.change(R"sql(
        DELETE FROM setup_issues WHERE issue_type = 'brake_ducts_too_restricted'
            AND affected_area IN ('Front Brakes', 'Rear Brakes')
            AND EXISTS (SELECT 1 FROM setup_issues renamed
                        WHERE renamed.session_id = setup_issues.session_id AND renamed.source = setup_issues.source
                            AND renamed.issue_type = setup_issues.issue_type
                            AND renamed.category = setup_issues.category
                            AND renamed.affected_area = replace(setup_issues.affected_area, 'Brakes', 'Brake Ducts')))sql"));
    constexpr Sql rename =
        "UPDATE setup_issues SET affected_area = ?2 WHERE issue_type = 'brake_ducts_too_restricted' AND "
        "affected_area = ?1";
    const std::int64_t front = TRY(db.change(rename, "Front Brakes", "Front Brake Ducts"));
    const std::int64_t rear = TRY(db.change(rename, "Rear Brakes", "Rear Brake Ducts"));
    upgrade.say(
        "[DB] CVX-3030 migration v8: removed {} colliding rows, renamed {} front + {} rear setup_issues to "
        "canonical brake-duct naming",
        colliding, front, rear);
    return {};
}

Result<> key_bests_by_canonical_car(Upgrade& upgrade) {
    const Merged merged = TRY(merge_values(upgrade.db, bests_by_car, car_key));
    // Renames that displaced a row under the new name are logged as superseded, so they are taken
    // off the first number. With 10 renamed, 3 dropped under the new name and 2 under the old, the
    // line says 7, 3 and 2.
    upgrade.say(
        "[DB] CVX-3107 migration v9: re-keyed PBs to canonical car IDs ({} promoted, {} superseded, {} "
        "shadowed)",
        merged.renamed - merged.dropped_new, merged.dropped_new, merged.dropped_old);
    return {};
}

Result<> key_goals_by_canonical_car(Upgrade& upgrade) {
    const Merged merged = TRY(merge_values(upgrade.db, goals_by_car, car_key));
    upgrade.say(
        "[DB] CVX-3374 migration v12: re-keyed user_goals to canonical car IDs ({} rows -> {} canonical)",
        merged.kept + merged.dropped(), merged.kept);
    return {};
}

// Of several rows of one track the one with the most corners stays, and takes over the corners it lacks.
Result<> merge_tracks(Upgrade& upgrade) {
    Database& db = upgrade.db;
    // Ids grouped by the key that their names share. The query returns the tracks with the most
    // corners first, and the lower id on a tie, so the front of each list is the track that stays.
    std::map<std::string, std::vector<std::int64_t>> tracks;
    for (const auto& [id, name] : TRY(db.readable_rows<std::int64_t, std::string>(
             {"SELECT t.track_id, t.name FROM tracks t",
              "ORDER BY (SELECT COUNT(*) FROM corners c WHERE c.track_id = t.track_id) DESC, t.track_id"})))
        tracks[stored_track_key(name)].push_back(id);

    std::int64_t merged = 0;
    for (const auto& [key, ids] : tracks) {
        for (const std::int64_t other : std::span(ids).subspan(1)) {
            // OR IGNORE leaves behind the corners that clash with one the surviving track already
            // has, and the DELETE removes those. The track row goes last, so no corner is left
            // pointing to a missing track.
            TRY(db.run("UPDATE OR IGNORE corners SET track_id = ?1 WHERE track_id = ?2", ids.front(), other));
            TRY(db.run("DELETE FROM corners WHERE track_id = ?1", other));
            merged += TRY(db.change("DELETE FROM tracks WHERE track_id = ?1", other));
        }
        // Comes after the duplicates are deleted, since one of them may have held this very name.
        // Should it still be taken, OR IGNORE keeps the old name instead of failing the upgrade.
        TRY(db.run("UPDATE OR IGNORE tracks SET name = ?1 WHERE track_id = ?2", key, ids.front()));
    }
    const Renamed renamed =
        TRY(rename_values(db, "corner_direction_overrides", "track_name", stored_track_key));
    upgrade.say(
        "[DB] LUM2-3 migration v15: canonicalised track names, merged {} duplicate track row(s), renamed {} "
        "key(s) across dependent tables",
        merged, renamed.values);
    return {};
}

Result<> take_over_corner_labels(Upgrade& upgrade) {
    // COUNT gives 1 while the old column exists and 0 otherwise. The script may run only in the
    // first case, because SQLite rejects a statement that names an unknown column. It copies
    // before it drops, as the drop takes the old values with it.
    constexpr Sql old_name =
        "SELECT COUNT(*) FROM pragma_table_info('coaching_tips') WHERE name = 'corner_id'";
    if (TRY(upgrade.db.row<bool>(old_name)))
        TRY(
            upgrade.db.run_script("UPDATE coaching_tips SET corner_label = corner_id;ALTER TABLE "
                                  "coaching_tips DROP COLUMN corner_id"));
    upgrade.say("[DB] LUM2-4 migration v17: coaching_tips.corner_id renamed to corner_label");
    return {};
}

Result<> fold_snapshot_tracks(Upgrade& upgrade) {
    const Renamed renamed = TRY(rename_values(upgrade.db, "setup_snapshots", "track", stored_track_key));
    upgrade.say("[DB] CVX-4022 migration v25: canonicalised {} distinct track spelling(s) in setup_snapshots",
                renamed.values);
    return {};
}

// Entries with run write their own log. In 16 one wheel outside 10.0 to 45.0 is enough to drop the
// row; the bounds themselves pass. 22 and 23 cast the snapshot's session_id to match the number in
// laps, but differ where a session has no usable lap: 22 still visits the snapshot and sets both
// times to NULL, while 23 finds no group to join and leaves total_laps alone.
constexpr Step steps[] = {
    {.version = 1,
     .sql = "UPDATE personal_bests SET best_sector_2 = NULL, best_sector_3 = NULL",
     .log = "[DB] CVX-1859 migration: cleared cumulative sector PBs (S2/S3)"},
    {.version = 2,
     .count = "SELECT COUNT(*) FROM personal_bests",
     .log = "[DB] CVX-2125 migration: recreated personal_bests with per-session-type unique constraint; {} "
            "row(s) carried over"},
    {.version = 3,
     .log = "[DB] CVX-2240 migration: added is_wet column to personal_bests for weather-aware PB storage"},
    {.version = 4, .log = "[DB] Migration v4: added tc2 column to electronics_preferences"},
    {.version = 5, .run = normalize_car_names},
    {.version = 6, .run = clear_impossible_sectors},
    {.version = 7, .run = normalize_session_cars},
    {.version = 8, .run = rename_brake_ducts},
    {.version = 9, .run = key_bests_by_canonical_car},
    {.version = 10, .log = "[DB] CVX-3106 migration v10: created corner_direction_overrides table"},
    {.version = 11, .log = "[DB] CVX-3348 migration v11: added ecu_map column to electronics_preferences"},
    {.version = 12, .run = key_goals_by_canonical_car},
    {.version = 13,
     .sql = "DROP TABLE IF EXISTS telemetry_samples",
     .log =
         "[DB] CVX-3486 migration v13: dropped legacy telemetry_samples from main DB (moved to samples DB)"},
    {.version = 14, .log = "[DB] CVX-3488 migration v14: added track_geometry table"},
    {.version = 15, .run = merge_tracks},
    {.version = 16,
     .sql = R"sql(
        DELETE FROM setup_telemetry_history
        WHERE avg_hot_pressure_fl NOT BETWEEN 10.0 AND 45.0 OR avg_hot_pressure_fr NOT BETWEEN 10.0 AND 45.0
            OR avg_hot_pressure_rl NOT BETWEEN 10.0 AND 45.0 OR avg_hot_pressure_rr NOT BETWEEN 10.0 AND 45.0)sql",
     .log = "[DB] LUM2-6 migration v16: dropped {} setup_telemetry_history row(s) with implausible hot "
            "pressures"},
    {.version = 17, .fills = "coaching_tips.corner_label", .run = take_over_corner_labels},
    {.version = 18,
     .sql = "DELETE FROM electronics_preferences",
     .log = "[DB] CVX-3740 migration v18: dropped {} electronics preference row(s) captured from garage "
            "readings; they relearn on track"},
    {.version = 19, .log = "[DB] CVX-3761 migration v19: setup_telemetry_history.wheelspin_rate added"},
    {.version = 20, .log = "[DB] CVX-3761 migration v20: setup_snapshots.wheelspin_rate added"},
    {.version = 21, .log = "[DB] CVX-3755 migration v21: setup_issues.unachievable_at added"},
    {.version = 22,
     .sql = R"sql(
        UPDATE setup_snapshots SET (best_lap_time, avg_lap_time) = (
            SELECT MIN(lap_time), AVG(lap_time) FROM laps
            WHERE session_id = CAST(setup_snapshots.session_id AS INTEGER) AND is_valid = 1
                AND excluded_from_coaching = 0 AND visited_pit_lane = 0 AND lap_time > 0)
        WHERE best_lap_time IS NULL)sql",
     .log = "[DB] CVX-3780 migration v22: visited {} unfilled setup snapshot rows for lap-time backfill"},
    {.version = 23,
     .sql = R"sql(
        UPDATE setup_snapshots SET total_laps = own.laps
        FROM (SELECT session_id, COUNT(*) AS laps FROM laps
              WHERE is_valid = 1 AND excluded_from_coaching = 0 AND visited_pit_lane = 0 AND lap_time > 0
              GROUP BY session_id) own
        WHERE own.session_id = CAST(setup_snapshots.session_id AS INTEGER))sql",
     .log = "[DB] CVX-4017 migration v23: recomputed total_laps on {} setup snapshot row(s) from their own "
            "representative laps"},
    {.version = 24, .log = "[DB] CVX-3984 migration v24: setup_snapshots.applied_fingerprint added"},
    {.version = 25, .run = fold_snapshot_tracks},
};

}

constinit const std::span<const Step> steps_01_25 = steps;

}
