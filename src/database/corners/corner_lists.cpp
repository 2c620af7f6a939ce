/*
 * Keeps two kinds of corner lists: fixed ones, tied to a row of the tracks table, and learned
 * ones, kept by track, layout and game. Both are read into the same corner type, so callers can
 * treat them alike. For a learned list, record_learned_corner_lap keeps a short window of recent
 * laps, and save_learned_corners replaces the list as a whole after the history has been carried
 * over to the new numbering. Both write in a transaction, so a failure midway leaves no
 * half-changed list. Directions set by hand are stored apart and are not applied to the lists
 * here.
 */
#include "database/corners/corner_lists.h"

#include "base/numbers.h"
#include "base/text.h"
#include "database/corners/rebuilt_track.h"
#include "database/corners/relearn_corners.h"

#include <fmt/ranges.h>

#include <cmath>

namespace database {

// The UNIQUE pair in corners is what makes upsert_corner replace a row instead of adding a second
// one. In learned_corner_laps the growing id stands for age: the window is ordered and trimmed by
// it, not by recorded_at. Overrides have neither layout nor game in their key, so one direction
// holds for a track name and corner number in all of them.
constinit const Sql corner_lists_tables = R"sql(
CREATE TABLE IF NOT EXISTS corners (
    corner_id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_id INTEGER NOT NULL,
    corner_number INTEGER NOT NULL,
    corner_name TEXT NOT NULL,
    distance_entry INTEGER NOT NULL,
    distance_apex INTEGER NOT NULL,
    distance_exit INTEGER NOT NULL,
    typical_entry_speed REAL NOT NULL,
    typical_apex_speed REAL NOT NULL,
    typical_brake_point INTEGER NOT NULL,
    corner_type TEXT NOT NULL,
    direction TEXT NOT NULL,
    gear_at_apex INTEGER NOT NULL,
    entry_tolerance INTEGER NOT NULL,
    FOREIGN KEY (track_id) REFERENCES tracks(track_id),
    UNIQUE (track_id, corner_number)
);
CREATE INDEX IF NOT EXISTS idx_corners_track ON corners(track_id);

-- What the driver's own laps taught. A list of game '' is of an unknown simulator and loaded for none.
CREATE TABLE IF NOT EXISTS learned_corners (
    track_name TEXT NOT NULL,  -- folded, as in the next two
    layout TEXT NOT NULL DEFAULT '',
    game TEXT NOT NULL DEFAULT '',
    corner_number INTEGER NOT NULL,
    distance_entry INTEGER NOT NULL,
    distance_apex INTEGER NOT NULL,
    distance_exit INTEGER NOT NULL,
    entry_speed REAL NOT NULL,
    apex_speed REAL NOT NULL,
    peak_speed REAL,
    corner_type TEXT NOT NULL,
    direction TEXT NOT NULL,
    gear_at_apex INTEGER NOT NULL,
    learned_at INTEGER NOT NULL,
    lap_length REAL,
    PRIMARY KEY (track_name, layout, game, corner_number)
);

-- When a track's corners were first learned. A row of game '' stands for every simulator.
CREATE TABLE IF NOT EXISTS learned_corner_epochs (
    track_name TEXT NOT NULL,
    game TEXT NOT NULL DEFAULT '',
    layout TEXT NOT NULL DEFAULT '',
    first_learned_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, game, layout)
);

-- The last laps on a learned track, by which its list corrects itself.
CREATE TABLE IF NOT EXISTS learned_corner_laps (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,
    layout TEXT NOT NULL DEFAULT '',
    game TEXT NOT NULL DEFAULT '',
    lap_id INTEGER NOT NULL,
    apexes TEXT NOT NULL,  -- metres, joined by ","
    recorded_at INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_learned_corner_laps_track ON learned_corner_laps(track_name, layout, id);

CREATE TABLE IF NOT EXISTS corner_direction_overrides (
    track_name TEXT NOT NULL,  -- as given
    corner_number INTEGER NOT NULL,
    direction TEXT NOT NULL,
    updated_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, corner_number)
);
)sql";

namespace {

// Other words are no error: a corner is of medium speed and goes to the right.
constexpr std::string_view type_and_direction = R"sql(
    CASE WHEN lower(corner_type) IN ('slow', 'medium', 'fast', 'chicane') THEN lower(corner_type) ELSE 'medium' END,
    IIF(lower(direction) = 'left', 'left', 'right'))sql";

// Every statement that uses this has to bind the folded track, the layout and the game as its
// first three values; further ones start at ?4.
constexpr std::string_view of_the_list = "WHERE track_name = ?1 AND layout = ?2 AND game = ?3";

// The layout columns are NOT NULL, and in SQL a comparison with null matches nothing. So a list
// without a layout is written and looked up as ''.
std::string layout_of(const LearnedList& list) { return list.layout.value_or(""); }

// Reads back what record_learned_corner_lap joined with commas. Parts that give no number are left
// out without an error: "120,+450,x" becomes 120 and 450. A lap can therefore come back with fewer
// apexes than its text has parts.
Apexes read_apexes(std::string_view text) {
    Apexes apexes;
    for (std::string_view part : split(text, ',')) {
        if (part.starts_with('+')) part.remove_prefix(1);
        if (const auto apex = number_from<std::uint32_t>(part)) apexes.push_back(*apex);
    }
    return apexes;
}

// Rows of a game without a list of its own were numbered by the one that nobody can attribute.
Result<std::vector<names::CornerDefinition>> list_of_the_history(
    Database& db, const LearnedList& list, const std::vector<names::CornerDefinition>& own) {
    // The two lists are never mixed: a single corner of its own is enough for the other list to be
    // ignored.
    if (!own.empty()) return own;
    return get_learned_corners(db, {.track = list.track, .layout = list.layout, .game = ""});
}

}

// Tracks are found by their folded name, so different spellings that fold alike share one row. A
// track that exists is returned as it is; the display name and length passed in are used just for
// a new one.
Result<std::int64_t> get_or_create_track_id(Database& db, const NewTrack& track) {
    const auto id =
        db.first_row<std::int64_t>("SELECT track_id FROM tracks WHERE name = ?1", track.name.folded());
    // There are two layers, whether the query worked and whether it found a row. Only with both is
    // there an id to return.
    if (id && *id) return **id;
    return db.insert("INSERT INTO tracks (name, display_name, length) VALUES (?1, ?2, ?3)",
                     track.name.folded(), track.display_name, track.length);
}

// REPLACE deletes the row with the same track and number and inserts a new one, so the corner gets
// a new corner_id; an id kept from before no longer finds it. The corner_id in the argument is not
// used.
Result<std::int64_t> upsert_corner(Database& db, const names::CornerDefinition& corner) {
    return db.insert(R"sql(
        INSERT OR REPLACE INTO corners (track_id, corner_number, corner_name, distance_entry, distance_apex,
            distance_exit, typical_entry_speed, typical_apex_speed, typical_brake_point, corner_type, direction,
            gear_at_apex, entry_tolerance)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13))sql",
                     corner.track_id, corner.corner_number, corner.corner_name, corner.distance_entry,
                     corner.distance_apex, corner.distance_exit, corner.typical_entry_speed,
                     corner.typical_apex_speed, corner.typical_brake_point, corner.corner_type,
                     corner.direction, corner.gear_at_apex, corner.entry_tolerance);
}

// An unknown track makes the subquery null, which matches no row, so the answer is an empty list
// and not an error. The NULL at the end of the select list is the peak speed, which this table
// does not have.
Result<std::vector<names::CornerDefinition>> get_corners_for_track(Database& db, const TrackName& track) {
    return db.rows<names::CornerDefinition>(
        {"SELECT corner_id, track_id, corner_number, corner_name, distance_entry, distance_apex, "
         "distance_exit,",
         "typical_entry_speed, typical_apex_speed, typical_brake_point,", type_and_direction,
         ", gear_at_apex, entry_tolerance, NULL FROM corners",
         "WHERE track_id = (SELECT track_id FROM tracks WHERE name = ?1) ORDER BY corner_number"},
        track.folded());
}

// Counts tracks with at least one fixed corner; tracks that have learned corners alone are not
// included.
Result<std::int64_t> count_tracks_with_corners(Database& db) {
    return db.row<std::int64_t>("SELECT COUNT(DISTINCT track_id) FROM corners");
}

// The row in tracks stays, and so do the learned lists, which are not tied to track_id.
Result<> delete_corners_of_track(Database& db, const TrackName& track) {
    return db.run("DELETE FROM corners WHERE track_id = (SELECT track_id FROM tracks WHERE name = ?1)",
                  track.folded());
}

// The table lacks some fields of a corner, so the query supplies them: no id, track id 0, the name
// "Turn 3" for number 3, a tolerance of 30 and a brake point 100 before the entry. MAX with two
// arguments keeps that point from going below 0: an entry at 340 gives 240, one at 60 gives 0.
Result<std::vector<names::CornerDefinition>> get_learned_corners(Database& db, const LearnedList& list) {
    return db.rows<names::CornerDefinition>(
        {"SELECT NULL, 0, corner_number, 'Turn ' || corner_number, distance_entry, distance_apex, "
         "distance_exit,",
         "entry_speed, apex_speed, MAX(distance_entry - 100, 0),", type_and_direction,
         ", gear_at_apex, 30, peak_speed FROM learned_corners", of_the_list, "ORDER BY corner_number"},
        list.track.folded(), layout_of(list), list.game);
}

// save_learned_corners writes the same length into each row of a list, so MAX just picks it. Over
// no rows it is null, and a missing list, a missing length and one of 0 or less all answer
// nothing.
Result<std::optional<float>> learned_corners_lap_length(Database& db, const LearnedList& list) {
    const auto length =
        TRY(db.row<std::optional<float>>({"SELECT MAX(lap_length) FROM learned_corners", of_the_list},
                                         list.track.folded(), layout_of(list), list.game));
    return length && *length > 0 ? length : std::nullopt;
}

Result<std::optional<std::int64_t>> learned_corners_learned_at(Database& db, const LearnedList& list) {
    // A list that cannot be attributed to a simulator has no time of learning, even if its rows
    // carry one.
    if (list.game.empty()) return std::nullopt;
    return db.row<std::optional<std::int64_t>>({"SELECT MAX(learned_at) FROM learned_corners", of_the_list},
                                               list.track.folded(), layout_of(list), list.game);
}

// Adds the lap, trims the window and returns what is left, newest first, so the lap just recorded
// is at the front. A lap_id is not checked for duplicates: recording it twice takes two places in
// the window.
Result<std::vector<Apexes>> record_learned_corner_lap(Database& db, const LearnedList& list,
                                                      std::int64_t lap_id, const Apexes& apexes) {
    const std::string track = list.track.folded(), layout = layout_of(list);
    // Writing, trimming and reading happen in one transaction, so the returned window is the one
    // that gets stored. The commit is reached only when all three have worked.
    auto transaction = TRY(db.begin());
    TRY(
        db.run("INSERT INTO learned_corner_laps (track_name, layout, game, lap_id, apexes, recorded_at) "
               "VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
               track, layout, list.game, lap_id, fmt::format("{}", fmt::join(apexes, ",")), db.now()));
    // The condition is needed in both places. The inner one picks the newest laps of this list;
    // without the outer one the laps of every other list would be deleted, as their ids are not
    // among those picked. With ids 4, 7, 9 and 12 and room for three laps, 4 goes.
    TRY(db.run({"DELETE FROM learned_corner_laps", of_the_list, "AND id NOT IN",
                "(SELECT id FROM learned_corner_laps", of_the_list, "ORDER BY id DESC LIMIT ?4)"},
               track, layout, list.game, relearn_window_laps));
    // Needs no limit, since the older laps have just been deleted.
    const auto laps =
        TRY(db.rows<std::string>({"SELECT apexes FROM learned_corner_laps", of_the_list, "ORDER BY id DESC"},
                                 track, layout, list.game));
    TRY(transaction.commit());
    std::vector<Apexes> window;
    window.reserve(laps.size());
    for (const std::string& lap : laps) window.push_back(read_apexes(lap));
    return window;
}

// Oldest first, the reverse of record_learned_corner_lap. The join supplies the session and drops
// laps that are no longer in the laps table, so there may be fewer here than in the window.
Result<std::vector<LearnedLap>> get_learned_corner_laps(Database& db, const LearnedList& list) {
    std::vector<LearnedLap> laps;
    for (const auto& [session, apexes] : TRY((db.rows<std::int64_t, std::string>(
             {"SELECT session_id, apexes FROM learned_corner_laps JOIN laps USING (lap_id)", of_the_list,
              "ORDER BY id"},
             list.track.folded(), layout_of(list), list.game))))
        laps.push_back({session, read_apexes(apexes)});
    return laps;
}

// The order matters: the old list and its length are read first, then the history is adapted to
// the new numbers, and only then are the old rows deleted. An empty span of corners is allowed and
// leaves the track without a learned list, though with a date of first learning.
Result<> save_learned_corners(Database& db, const LearnedList& list,
                              std::span<const names::CornerDefinition> corners,
                              std::optional<float> lap_length) {
    if (list.game.empty()) return fail("CVX-6154: learned corners need the sim that learned them");
    const std::string track = list.track.folded(), layout = layout_of(list);
    // A length that is not a number, infinite, zero or negative is treated as unknown: it is
    // stored as null, and the comparison with the former length is skipped.
    if (lap_length && !(std::isfinite(*lap_length) && *lap_length > 0)) lap_length.reset();

    auto transaction = TRY(db.begin());
    const auto own = TRY(get_learned_corners(db, list));
    // For the first list of a game this is the unattributed one, if there is one; otherwise it is
    // the same as `own`. That is why both are passed on below.
    const auto numbered_by = TRY(list_of_the_history(db, list, own));
    // Needs both lengths, so it is skipped when the track had no list or either length is unknown.
    // It gets the old and the new corners while the old ones are still in the table.
    if (const auto length_before = TRY(learned_corners_lap_length(db, list)); length_before && lap_length)
        TRY(set_rebuilt_track_apart(db, list, {own, *length_before}, {corners, *lap_length}));
    TRY(carry_corner_history(db, list, {.numbered_by = numbered_by, .own = own, .learned = corners}));
    // The whole list goes, not just the numbers that come again: when 12 corners become 10, turns
    // 11 and 12 would otherwise remain. The plain INSERT below would also clash with the primary
    // key.
    TRY(db.run({"DELETE FROM learned_corners", of_the_list}, track, layout, list.game));
    // IGNORE keeps the date of a list that already has one, so learning again does not move it. A
    // new row takes the earliest date among the rows of no particular game, for this layout or for
    // none: with 500 and 300 there it becomes 300. Without such a row it is the present time. Game
    // is ?3 and layout ?2, although the columns stand the other way round.
    TRY(db.run(R"sql(
        INSERT OR IGNORE INTO learned_corner_epochs (track_name, game, layout, first_learned_at)
        VALUES (?1, ?3, ?2, IFNULL((SELECT MIN(first_learned_at) FROM learned_corner_epochs
                                    WHERE track_name = ?1 AND game = '' AND layout IN (?2, '')), ?4)))sql",
               track, layout, list.game, db.now()));
    auto insert = TRY(db.prepare(R"sql(
        INSERT INTO learned_corners (track_name, layout, game, corner_number, distance_entry, distance_apex,
            distance_exit, entry_speed, apex_speed, peak_speed, corner_type, direction, gear_at_apex, learned_at,
            lap_length)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15))sql"));
    // Name, brake point and tolerance are not stored; get_learned_corners makes them up again. Two
    // corners with the same number break the primary key, and the function returns that error
    // before the commit.
    for (const names::CornerDefinition& corner : corners)
        TRY(insert.run(track, layout, list.game, corner.corner_number, corner.distance_entry,
                       corner.distance_apex, corner.distance_exit, corner.typical_entry_speed,
                       corner.typical_apex_speed, corner.peak_speed, corner.corner_type, corner.direction,
                       corner.gear_at_apex, db.now(), lap_length));
    return transaction.commit();
}

// A second call for the same corner replaces the first direction. The name is stored unfolded,
// unlike in the learned tables, so get_corner_direction_overrides finds it only under the same
// spelling.
Result<> set_corner_direction_override(Database& db, const TrackName& track, std::uint8_t corner_number,
                                       names::CornerDirection direction) {
    return db.run(
        "INSERT OR REPLACE INTO corner_direction_overrides "
        "(track_name, corner_number, direction, updated_at) VALUES (?1, ?2, ?3, ?4)",
        track.text, corner_number, direction, db.now());
}

// Capitals in a stored direction do not matter, as it is lowered before it is read. The primary
// key allows one row per number, so no entry overwrites another; a track without overrides gives
// an empty map.
Result<std::map<std::uint8_t, names::CornerDirection>> get_corner_direction_overrides(
    Database& db, const TrackName& track) {
    std::map<std::uint8_t, names::CornerDirection> overrides;
    for (const auto& [number, direction] : TRY((db.readable_rows<std::uint8_t, names::CornerDirection>(
             "SELECT corner_number, lower(direction) FROM corner_direction_overrides WHERE track_name = ?1",
             track.text))))
        overrides[number] = direction;
    return overrides;
}

}
