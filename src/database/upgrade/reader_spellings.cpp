/*
 * Moves rows from old track spellings to the track's key in two steps. The first gathers, for each
 * listed spelling, the values that stand for it in all track_columns, decides once whether the
 * circuit's key is taken, and moves the values only if it is not. The second does the same for
 * driver_struggle_areas and reads the notes of the first, so it must run after it. Both note
 * whatever still stands under the old value in track_key_fold_conflicts, which has to exist by
 * then.
 */
#include "database/upgrade/old_names.h"
#include "database/upgrade/steps.h"
#include "names/track_identity.h"
#include "names/track_keys.h"

#include <algorithm>

namespace database {
namespace {

// Table and column go into the SQL text itself, because a mark can stand for a value but not for a
// name.
struct TrackColumn {
    std::string_view table, column;
    bool has_game = false;
    bool holds_identity = false;  // resolve_track_alias; otherwise fold_name_accents
    bool spans_games = false;     // a learned list that covers every game covers its rows too
};
// The flags follow the order of the fields: driver_track_stats has no game but holds an identity,
// and coaching_session_loss_contexts sets only spans_games.
constexpr std::array<TrackColumn, 16> track_columns{{
    {"sessions", "track_name", true, true, true},
    {"driver_track_stats", "track_name", false, true},
    {"track_geometry", "track", true, true},
    {"corner_direction_overrides", "track_name"},
    {"personal_bests", "track_name", true},
    {"corner_performance", "track_name", true, false, true},
    {"learned_corners", "track_name", true},
    {"learned_corner_laps", "track_name", true, false, true},
    {"learned_corner_epochs", "track_name", true},
    {"setup_snapshots", "track"},
    {"setup_telemetry_history", "track", true},
    {"section_name_history", "track_name"},
    {"user_goals", "track_name"},
    {"coaching_focus_outcomes", "track"},
    {"coaching_session_cause_losses", "track"},
    {"coaching_session_loss_contexts", "track", false, false, true},
}};

// Not among track_columns, so move_reader_spellings leaves this table alone.
constexpr TrackColumn struggles{"driver_struggle_areas", "track_name", true};

// where points into the constants above, which outlive every OldValue; the strings are its own.
struct OldValue {
    const TrackColumn* where;
    std::string value, key;  // as it stands, and as it should
};

struct Circuit {
    std::string_view spelling, game;
    std::string key, identity;
};

// "{table}" and "{column}" of a text that is the same for every table.
std::string sql(std::string_view text, const TrackColumn& where) {
    return fmt::format(fmt::runtime(text), fmt::arg("table", where.table), fmt::arg("column", where.column));
}

// Gives one entry for each distinct value in each table, so "Catalunya" and "catalunya" in one
// table are two entries with their own updates.
Result<std::vector<OldValue>> values_under(Database& db, const Circuit& circuit) {
    std::vector<OldValue> found;
    for (const TrackColumn& where : track_columns)
        for (std::string& value : TRY(db.readable_rows<std::string>(
                 Sql::assembled(sql("SELECT DISTINCT {column} FROM {table}", where))))) {
            if (snake_name_key(value) != circuit.spelling) continue;
            // The key must be worked out before value is moved from in the next statement.
            std::string key = where.holds_identity ? names::resolve_track_alias(value).key : circuit.key;
            found.push_back({&where, std::move(value), std::move(key)});
        }
    return found;
}

template <class... Values>
Result<bool> has_row(Database& db, const TrackColumn& where, std::string_view condition,
                     const Values&... values) {
    const std::string query =
        fmt::format("SELECT EXISTS (SELECT 1 FROM {} WHERE {} {})", where.table, where.column, condition);
    return db.row<bool>(Sql::assembled(query), values...);
}

// Whether the circuit has a history of its own under its key, into which the old rows must not be mixed.
Result<bool> is_taken(Database& db, const Circuit& circuit, const std::vector<OldValue>& values) {
    // Rows of the same game take the place, and so do rows without a game, since those count for
    // every game. Both forms of the key are looked for, as tables differ in which they hold.
    for (const TrackColumn& where : track_columns)
        if (where.has_game
            && TRY(has_row(db, where, "IN (?1, ?2) AND IFNULL(game, '') IN (?3, '')", circuit.key,
                           circuit.identity, circuit.game)))
            return true;

    // If an old value has a learned_corner_epochs row without a game, its list covers all
    // simulators. Then a row of any game under the new key, in a table with spans_games, is enough
    // to call the circuit taken.
    bool learned_for_every_game = false;
    for (const OldValue& old : values)
        if (old.where->table == "learned_corner_epochs" && !learned_for_every_game)
            learned_for_every_game =
                TRY(has_row(db, *old.where, "= ?1 AND IFNULL(game, '') = ''", old.value));
    if (!learned_for_every_game) return false;
    for (const TrackColumn& where : track_columns)
        if (where.spans_games && TRY(has_row(db, where, "IN (?1, ?2)", circuit.key, circuit.identity)))
            return true;
    return false;
}

// A row with a game moves unless a unique constraint makes OR IGNORE skip it. A row without one,
// or in a table that has no game column, also needs the new key to be absent from the table.
// Returns the number of rows moved.
Result<std::int64_t> move(Database& db, const OldValue& old) {
    std::string update = "UPDATE OR IGNORE {table} SET {column} = ?1 WHERE {column} = ?2 AND (";
    if (old.where->has_game) update += "IFNULL(game, '') != '' OR ";
    update += "NOT EXISTS (SELECT 1 FROM {table} WHERE {column} = ?1))";
    return db.change(Sql::assembled(sql(update, *old.where)), old.key, old.value);
}

// Selects by the old value, so rows that have moved are no longer found. The primary key on table
// and rowid makes OR IGNORE pass over a row that was noted before.
Result<std::int64_t> note_what_stayed(Database& db, const OldValue& old) {
    return db.change(
        Sql::assembled(sql("INSERT OR IGNORE INTO track_key_fold_conflicts (table_name, row_id, old_key, "
                           "new_key) SELECT ?1, rowid, ?2, ?3 FROM {table} WHERE {column} = ?2",
                           *old.where)),
        old.where->table, old.value, old.key);
}

}

Result<> move_reader_spellings(Upgrade& upgrade) {
    Database& db = upgrade.db;
    std::int64_t moved = 0;
    std::int64_t kept = 0;
    for (const auto& [spelling, game] : reader_track_spellings) {
        const std::string key = names::fold_name_accents(spelling);
        const Circuit circuit{spelling, game, key, names::resolve_track_alias(key).key};
        const auto values = TRY(values_under(db, circuit));
        // Asked before the first move, since moved rows would themselves make the key look taken.
        // The answer holds for all tables of the circuit.
        const bool taken = TRY(is_taken(db, circuit, values));
        for (const OldValue& old : values) {
            if (!taken) moved += TRY(move(db, old));
            // Runs in either case: if 2 of 3 rows move and one collides, moved grows by 2 and kept
            // by 1; if the circuit is taken, all 3 are noted.
            kept += TRY(note_what_stayed(db, old));
        }
    }
    upgrade.say(
        "[DB] CVX-6266 migration v48: moved {} row(s) from reader track spellings to curated keys; {} row(s) "
        "kept under the old spelling and marked, because the curated key already held their row (none "
        "deleted)",
        moved, kept);
    return {};
}

Result<> fold_struggle_tracks(Upgrade& upgrade) {
    Database& db = upgrade.db;
    // The learned corners that the step before left behind; their struggles are to stay under the
    // same spelling.
    const auto stayed = TRY(db.rows<std::string>(
        "SELECT DISTINCT old_key FROM track_key_fold_conflicts WHERE table_name = 'learned_corners'"));
    std::int64_t moved = 0;
    std::int64_t kept = 0;
    for (const std::string& track :
         TRY(db.readable_rows<std::string>("SELECT DISTINCT track_name FROM driver_struggle_areas"))) {
        const std::string key = names::fold_name_accents(track);
        // Without this, rows that already stand under their key would be noted as left behind.
        if (key == track) continue;
        if (std::ranges::find(stayed, snake_name_key(track)) == stayed.end())
            moved += TRY(
                db.change("UPDATE OR IGNORE driver_struggle_areas SET track_name = ?1 WHERE track_name = ?2",
                          key, track));
        kept += TRY(note_what_stayed(db, {&struggles, track, key}));
    }
    upgrade.say(
        "[DB] CVX-6320 migration v49: struggle rows keyed by canonical track id, {} row(s) re-keyed, {} kept "
        "under their old spelling and marked, because the folded key already held the same struggle or v48 "
        "kept the spelling's learned corners (none deleted)",
        moved, kept);
    return {};
}

}
