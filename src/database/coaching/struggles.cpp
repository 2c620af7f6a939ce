/*
 * Keeps one row for each issue at a corner of a track, layout and game, and counts how often it
 * was recorded. Recording opens or continues a row, resolving closes it, and recording it again
 * starts the same row over at one. The issue is stored as text, so reads fetch it as an extra last
 * column and turn it into the enum afterwards. Lookups and writes derive the layout through one
 * helper, so that they meet on the same key.
 */
#include "database/coaching/struggles.h"

#include "base/row_for.h"
#include "base/text.h"
#include "database/corners/corner_lists.h"
#include "names/games.h"

#include <array>

namespace database {

constinit const Sql struggles_tables = R"sql(
-- A NULL game or layout is unknown, from an old file: such a row is listed and never changes again. '' is no
-- layout.
CREATE TABLE IF NOT EXISTS driver_struggle_areas (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,  -- folded
    corner_name TEXT NOT NULL,
    issue_type TEXT NOT NULL,
    session_count INTEGER NOT NULL DEFAULT 1,
    first_detected INTEGER NOT NULL,
    last_detected INTEGER NOT NULL,
    resolved INTEGER NOT NULL DEFAULT 0,
    notes TEXT,
    game TEXT,
    layout TEXT,
    UNIQUE (track_name, layout, game, corner_name, issue_type)
);
CREATE INDEX IF NOT EXISTS idx_driver_struggle_areas_track ON driver_struggle_areas(track_name);
CREATE INDEX IF NOT EXISTS idx_driver_struggle_areas_resolved ON driver_struggle_areas(resolved);
)sql";

namespace {

// The order must be that of the enumerators, since a position here is cast to the enum. The words
// are also part of the rows' unique key, so a changed word would no longer find its old rows.
constexpr std::array<std::string_view, 10> stored_issues{
    "braking",     "entry_speed",   "apex_speed",           "exit_speed",          "consistency",
    "racing_line", "trail_braking", "throttle_application", "steering_smoothness", "corner_technique"};

std::string_view stored(StruggleIssue issue) { return row_for(stored_issues, issue); }

// Also as earlier versions wrote them: "EntrySpeed"
StruggleIssue issue_from(std::string_view text) {
    // Case and underscores are dropped on both sides: "EntrySpeed" and "entry_speed" both become
    // "entryspeed".
    const std::string wanted = replace_all(lower(text), "_", "");
    for (std::size_t i = 0; i < stored_issues.size(); ++i)
        if (replace_all(stored_issues[i], "_", "") == wanted) return static_cast<StruggleIssue>(i);
    // Unknown text is no error; the row stays readable under the most general issue.
    return StruggleIssue::corner_technique;
}

// StruggleArea, with a stand-in for the issue, and the issue's text
constexpr std::string_view columns =
    "id, track_name, corner_name, 'CornerTechnique', session_count, first_detected, last_detected, resolved, "
    "notes, "
    "game, layout, issue_type";
using Stored = std::tuple<StruggleArea, std::string>;

StruggleArea area_of(Stored&& row) {
    auto& [area, issue] = row;
    // Overwrites the fixed 'CornerTechnique' from the query. The stored words, such as
    // entry_speed, are not spelled as in the enum's description, so they travel separately.
    area.issue_type = issue_from(issue);
    // The name refers into the tuple, so without the move the area would be copied.
    return std::move(area);
}

// In a known game whose layouts do not differ, a given layout is ignored and the key is ''.
// Otherwise a missing layout becomes '', never NULL, which would escape the unique constraint.
std::string layout_key(const StrugglePlace& place) {
    const names::Game* game = names::game_with_id(place.game);
    return game && !game->layouts_differ ? "" : place.layout.value_or("");
}

}

Result<std::optional<StruggleArea>> find_struggle(Database& db, const StruggleKey& key) {
    // The sum ranks the matches: 0 when game and layout are both known, 1 when one is unknown, 2
    // when both are. Resolved rows are found as well.
    auto row = TRY(db.first_row<StruggleArea, std::string>(
        {"SELECT", columns, "FROM driver_struggle_areas",
         "WHERE track_name = ?1 AND corner_name = ?2 AND issue_type = ?3 AND (game = ?4 OR game IS NULL)",
         "AND (layout = ?5 OR layout IS NULL) ORDER BY (game IS NULL) + (layout IS NULL) LIMIT 1"},
        key.place.track.folded(), key.corner_name, stored(key.issue), key.place.game, layout_key(key.place)));
    return row ? std::optional(area_of(std::move(*row))) : std::nullopt;
}

Result<StruggleArea> record_struggle(Database& db, const StruggleKey& key,
                                     std::optional<std::string_view> notes) {
    // The right-hand sides see the row as it was, so the old resolved flag decides the count
    // although it is cleared in the same statement: an open row at 4 goes to 5, a resolved one to
    // 1. Each call counts one session, so call it once per session. The first detection stays, and
    // so do old notes when none are given. A row with a NULL game or layout never conflicts; a new
    // row is added beside it.
    return area_of(TRY(db.row<StruggleArea, std::string>(
        {"INSERT INTO driver_struggle_areas",
         "(track_name, corner_name, issue_type, game, layout, notes, first_detected, last_detected)",
         "VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?7)",
         "ON CONFLICT (track_name, layout, game, corner_name, issue_type) DO UPDATE SET",
         "session_count = IIF(resolved, 1, session_count + 1), resolved = 0, last_detected = ?7,",
         "notes = IFNULL(?6, notes) RETURNING", columns},
        key.place.track.folded(), key.corner_name, stored(key.issue), key.place.game, layout_key(key.place),
        notes, db.now())));
}

Result<> resolve_struggle(Database& db, const StruggleKey& key) {
    // Plain equality never matches NULL, so rows of unknown game or layout stay as they are,
    // although a lookup may return them.
    return db.run(
        "UPDATE driver_struggle_areas SET resolved = 1 WHERE track_name = ?1 AND corner_name = ?2 "
        "AND issue_type = ?3 AND game = ?4 AND layout = ?5",
        key.place.track.folded(), key.corner_name, stored(key.issue), key.place.game, layout_key(key.place));
}

Result<std::vector<StruggleArea>> get_active_struggles(Database& db, const StrugglePlace& place) {
    std::vector<StruggleArea> areas;
    // Rows of unknown game or layout are listed beside exact ones, so the same issue at a corner
    // can appear twice.
    for (auto& row : TRY(db.readable_rows<StruggleArea, std::string>(
             {"SELECT", columns, "FROM driver_struggle_areas WHERE track_name = ?1 AND resolved = 0",
              "AND (game = ?2 OR game IS NULL) AND (layout = ?3 OR layout IS NULL)",
              "ORDER BY session_count DESC, last_detected DESC"},
             place.track.folded(), place.game, layout_key(place))))
        areas.push_back(area_of(std::move(row)));
    return areas;
}

Result<bool> struggle_is_frozen(Database& db, const StruggleArea& struggle, const StrugglePlace& place) {
    if (!struggle.game || !struggle.layout) return true;
    const auto learned_at =
        TRY(learned_corners_learned_at(db, {{struggle.track_name}, place.layout, place.game}));
    // Equal seconds count as frozen: corners learned at 500 freeze a struggle last seen at 500,
    // not one seen at 501. Corners never learned freeze nothing.
    return learned_at && *learned_at >= struggle.last_detected;
}

}
