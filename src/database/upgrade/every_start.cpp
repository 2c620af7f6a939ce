/*
 * Repairs rows around the upgrade steps. before_the_steps fills in missing games and first
 * learning dates, then removes a column; the first error ends it. after_the_steps changes nothing:
 * it groups the sessions by car and track and reports the pairs with several games. Of the two
 * functions that delete rows, drop_repeated_issues hands its error to the caller, while
 * drop_unusable_rows goes on to its next statement.
 */
#include "database/upgrade/every_start.h"

#include "database/upgrade/old_names.h"
#include "names/car_keys.h"
#include "names/track_identity.h"

#include <fmt/ranges.h>

#include <map>

namespace database {
namespace {

// A session whose names fit no rule keeps its NULL and is tried again at the next call.
Result<> guess_session_games(Upgrade& upgrade) {
    Database& db = upgrade.db;
    const auto unknown = TRY(db.readable_rows<std::int64_t, std::string, std::string>(
        "SELECT session_id, track_name, car_name FROM sessions WHERE game IS NULL"));
    std::size_t found = 0;
    for (const auto& [session_id, track, car] : unknown)
        if (const auto game = infer_legacy_session_game(track, car)) {
            TRY(db.run("UPDATE sessions SET game = ?1 WHERE session_id = ?2", *game, session_id));
            ++found;
        }
    // Each guessed session counts once, so the subtraction cannot fall below zero: 10 sessions
    // with 7 guesses are reported as 7 and 3.
    if (found > 0 || upgrade.lacks("sessions.game"))
        upgrade.say("[DB] CVX-2972: sessions.game ready; backfilled {} legacy sessions ({} still NULL)",
                    found, unknown.size() - found);
    return {};
}

// Only for tracks without any: a row for all games would hide the history of every other simulator.
Result<> fill_corner_epochs(Upgrade& upgrade) {
    return upgrade.db.run(
        {"INSERT INTO learned_corner_epochs (track_name, first_learned_at)",
         "SELECT track_name, MIN(learned_at) FROM learned_corners",
         "WHERE track_name NOT IN (SELECT track_name FROM learned_corner_epochs) GROUP BY track_name"});
}

Result<> drop_setup_hash(Upgrade& upgrade) {
    if (!TRY(upgrade.db.row<bool>({"SELECT COUNT(*) FROM pragma_table_info('setup_telemetry_history')",
                                   "WHERE name = 'last_setup_hash'"})))
        return {};
    TRY(upgrade.db.run_script("ALTER TABLE setup_telemetry_history DROP COLUMN last_setup_hash"));
    upgrade.say("[DB] CVX-4237: dropped the unused setup_telemetry_history.last_setup_hash");
    return {};
}

}

Result<> drop_repeated_issues(Database& db) {
    // Once the index exists there is nothing to clear the way for, and without the table the
    // DELETE would fail.
    if (TRY(db.row<bool>(
            "SELECT COUNT(*) FROM sqlite_master WHERE name = 'idx_setup_issues_unique_per_pass'"))
        || !TRY(db.row<bool>("SELECT COUNT(*) FROM sqlite_master WHERE name = 'setup_issues'")))
        return {};
    // The lowest issue_id of each group stays: of 4, 9 and 12 with the same six values, 9 and 12
    // go. GROUP BY puts NULLs together.
    return db.run({"DELETE FROM setup_issues WHERE issue_id NOT IN (SELECT MIN(issue_id) FROM setup_issues",
                   "GROUP BY session_id, source, issue_type, category, affected_area, pass_index)"});
}

Result<> before_the_steps(Upgrade& upgrade) {
    TRY(guess_session_games(upgrade));
    TRY(fill_corner_epochs(upgrade));
    return drop_setup_hash(upgrade);
}

// One car and track driven in several simulators: whoever reads such a table without its game mixes them.
Result<> after_the_steps(Upgrade& upgrade) {
    // The set holds a game once, so two spellings of a car that fold into one key within the same
    // game are not reported.
    std::map<std::pair<std::string, std::string>, std::set<std::string>> games;
    for (const auto& [car, track, game] : TRY(upgrade.db.readable_rows<std::string, std::string, std::string>(
             "SELECT DISTINCT car_name, track_name, game FROM sessions WHERE game IS NOT NULL")))
        games[{names::canonical_content_key(names::normalize_car_display_name(car)),
               names::resolve_track_alias(track).key}]
            .insert(game);
    for (const auto& [combo, names] : games)
        if (names.size() > 1)
            upgrade.say(
                "[DB] CVX-3709: {}/{} is recorded under {} games ({}); every car+track keyed table "
                "(personal_bests, corner_performance, setup_telemetry_history) pools them into one row, so "
                "CVX-3707's track merge must not land without the game dimension",
                combo.first, combo.second, names.size(), fmt::join(names, ", "));
    return {};
}

void drop_unusable_rows(Database& db) {
    if (const auto done = db.run("DELETE FROM setup_telemetry_history WHERE condition_key LIKE '%+merged'");
        !done)
        log.info("[DB] failed to purge +merged history rows: {}", done.error().text);

    // BETWEEN includes both ends: a tc of 0 is deleted, a tc2 or ecu_map of 0 is not. A NULL makes
    // its own test NULL, which deletes nothing by itself.
    const auto levels = db.change({"DELETE FROM electronics_preferences WHERE tc NOT BETWEEN 1 AND 12",
                                   "OR abs NOT BETWEEN 1 AND 12 OR tc2 NOT BETWEEN 0 AND 12",
                                   "OR ecu_map NOT BETWEEN 0 AND 12"});
    if (levels.value_or(0) > 0)
        log.info("[SETUP] CVX-4783: Cleaned up {} unstorable electronics_preferences rows", *levels);

    // The weather of the session and that of the tyres disagree, or the cold pressure was never read.
    const auto history = db.change(R"sql(
        DELETE FROM setup_telemetry_history
        WHERE condition_key LIKE '%\_dry\_wet' ESCAPE '\' OR condition_key LIKE '%\_wet\_dry' ESCAPE '\'
            OR condition_key LIKE '%\_wet\_soft' ESCAPE '\' OR condition_key LIKE '%\_wet\_medium' ESCAPE '\'
            OR condition_key LIKE '%\_wet\_hard' ESCAPE '\'
            OR (avg_hot_pressure_fl > 0.0
                AND avg_hot_pressure_fl - avg_pressure_gain_fl < 1.0 AND avg_hot_pressure_fr - avg_pressure_gain_fr < 1.0
                AND avg_hot_pressure_rl - avg_pressure_gain_rl < 1.0
                AND avg_hot_pressure_rr - avg_pressure_gain_rr < 1.0))sql");
    // ESCAPE makes the underscores of the patterns literal; otherwise each would match any
    // character. Hot pressure less its gain is the cold one, and all four must be below 1.0: 27.0
    // hot with a gain of 27.0 gives 0.
    if (history.value_or(0) > 0)
        log.info(
            "[SETUP] CVX-4272: removed {} unrepresentative setup_telemetry_history rows (compound/weather "
            "mismatch, or cold pressure never read)",
            *history);
}

}
