/*
 * Keeps the built-in circuits in memory and copies their corners into the database. The list is
 * parsed from a JSON asset on first use and then shared by the lookup and the seeding. At start,
 * init_corner_data compares how many tracks in the database have corners with the size of that
 * list, and writes the whole list again when the count falls short.
 */
#include "tracks/builtin_tracks.h"

#include "base/assets.h"
#include "base/record/json.h"
#include "database/corners/corner_lists.h"

#include <algorithm>

namespace tracks {
namespace {

Result<> seed_builtin_layout(database::Database& db, const BuiltinTrack& track) {
    const std::int64_t track_id = TRY(database::get_or_create_track_id(
        db, {.name = {track.name}, .display_name = track.display_name, .length = track.length}));
    // Taken by value, because the track id has to be filled in and the shared list is const. The
    // id exists only once the track's row does, so that row comes first.
    for (names::CornerDefinition corner : track.corners) {
        corner.track_id = track_id;
        TRY(database::upsert_corner(db, corner));
    }
    log_info("  Loaded {}: {} corners", track.log_label, track.corners.size());
    return {};
}

std::int64_t seeded_tracks(database::Database& db) {
    // A count that cannot be read becomes 0, so a failed query leads to seeding again and not to
    // skipping it.
    return database::count_tracks_with_corners(db).value_or(0);
}

}

const std::vector<BuiltinTrack>& builtin_tracks() {
    // Built on first use and kept until the program ends, so pointers from find_builtin_track stay
    // valid. After a failed read the list stays empty for the whole run.
    static const auto tracks = [] {
        auto read = asset("tracks/builtin_tracks.json").and_then(from_json<std::vector<BuiltinTrack>>);
        if (!read) log_error("[CORNERS] Failed to parse builtin_tracks.json: {}", read.error().text);
        return read.value_or(std::vector<BuiltinTrack>{});
    }();
    return tracks;
}

const BuiltinTrack* find_builtin_track(std::string_view folded_key) {
    // Compares exactly, so the caller has to fold the key first.
    const auto track = std::ranges::find(builtin_tracks(), folded_key, &BuiltinTrack::name);
    return track == builtin_tracks().end() ? nullptr : &*track;
}

Result<> seed_builtin_tracks(database::Database& db) {
    for (const BuiltinTrack& track : builtin_tracks()) {
        auto seeded = seed_builtin_layout(db, track);
        if (seeded) continue;
        // The next start tells from the number of tracks with corners that something is missing. A track
        // that got only some of its corners must not count.
        if (seeded_tracks(db) >= std::ssize(builtin_tracks()))
            static_cast<void>(database::delete_corners_of_track(db, {track.name}));
        return seeded;
    }
    log_info("Initialized corner data for {} LMU tracks", builtin_tracks().size());
    return {};
}

void init_corner_data(database::Database& db) {
    const auto wanted = std::ssize(builtin_tracks());
    const std::int64_t found = seeded_tracks(db);
    if (found >= wanted) {
        log_info("[CORNERS] Corner data already initialized: {}/{} tracks", found, wanted);
        return;
    }
    log_info("[CORNERS] Corner data incomplete: {}/{} tracks have corners, re-initializing all...", found,
             wanted);
    if (const auto seeded = seed_builtin_tracks(db); !seeded)
        log_info("[CORNERS] Failed to initialize corner data: {}", seeded.error().text);
    else
        log_info("[CORNERS] Initialization complete: {}/{} tracks now have corners", seeded_tracks(db),
                 wanted);
}

}
