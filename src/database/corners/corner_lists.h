#pragma once
#include "database/database.h"
#include "names/corner.h"

#include <map>
#include <span>

namespace database {

extern const Sql corner_lists_tables;

// ---- the circuits that the program knows from the start ---------------------------------------------------

struct NewTrack {
    TrackName name;
    std::string display_name;
    float length = 0;  // metres
};
// The row of that name. One that exists stays as it is.
Result<std::int64_t> get_or_create_track_id(Database& db, const NewTrack& track);
// Replaces the corner of the same track and number. The id of the new row.
Result<std::int64_t> upsert_corner(Database& db, const names::CornerDefinition& corner);
// In the order of their numbers; none of a track that has no row.
Result<std::vector<names::CornerDefinition>> get_corners_for_track(Database& db, const TrackName& track);
Result<std::int64_t> count_tracks_with_corners(Database& db);
Result<> delete_corners_of_track(Database& db, const TrackName& track);

// ---- what the driver's own laps taught -------------------------------------------------------------------

// A list belongs to one layout in one simulator.
struct LearnedList {
    TrackName track;
    std::optional<std::string> layout;
    std::string game;  // '' for lists that nobody can attribute any more; they are loaded for no simulator
};
// "Turn 1" and so on; they get names when they are loaded into a session.
Result<std::vector<names::CornerDefinition>> get_learned_corners(Database& db, const LearnedList& list);
// Of the lap that they were learned from, in metres.
Result<std::optional<float>> learned_corners_lap_length(Database& db, const LearnedList& list);
Result<std::optional<std::int64_t>> learned_corners_learned_at(Database& db, const LearnedList& list);

// For queries of other stores: when the corners that a row o of coaching_focus_outcomes goes by were last
// learned.
inline constexpr std::string_view outcome_corners_learned_at =
    "(SELECT MAX(lc.learned_at) FROM learned_corners lc JOIN sessions s ON s.session_id = o.session_id "
    "WHERE lc.track_name = o.track AND lc.layout = IFNULL(o.layout, '') "
    "AND (lc.game = '' OR s.game IS NULL OR s.game = lc.game))";

// The apexes of the last laps, newest first: when enough of them agree on another list, it is learned anew.
using Apexes = std::vector<std::uint32_t>;  // metres, in the order of the lap
inline constexpr int relearn_window_laps = 5;
Result<std::vector<Apexes>> record_learned_corner_lap(Database& db, const LearnedList& list,
                                                      std::int64_t lap_id, const Apexes& apexes);
struct LearnedLap {
    std::int64_t session_id = 0;
    Apexes apexes;
};
Result<std::vector<LearnedLap>> get_learned_corner_laps(Database& db,
                                                        const LearnedList& list);  // oldest first
// Replaces the list. What is stored about the old corners follows them to their new numbers.
Result<> save_learned_corners(Database& db, const LearnedList& list,
                              std::span<const names::CornerDefinition> corners,
                              std::optional<float> lap_length);

// ---- left and right, where the section data is wrong -----------------------------------------------------

Result<> set_corner_direction_override(Database& db, const TrackName& track, std::uint8_t corner_number,
                                       names::CornerDirection direction);
Result<std::map<std::uint8_t, names::CornerDirection>> get_corner_direction_overrides(Database& db,
                                                                                      const TrackName& track);

}
