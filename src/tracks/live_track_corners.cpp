/*
 * Finds the best corners for the track that is being driven. choose first has read_database
 * collect what the database and the section data hold, then reads game files once the database is
 * free again. Learned corners go first, then those of the sections, then for one game those from
 * its track files, and the built-in ones last. No result at all means that the database could not
 * be read and the caller may ask again, whereas a result with an empty list means that no source
 * knows the track.
 */
#include "tracks/live_track_corners.h"

#include "base/log.h"
#include "base/reports.h"
#include "database/corners/corner_lists.h"
#include "names/track_keys.h"
#include "platform/steam_libraries.h"
#include "tracks/ac_track_folder.h"
#include "tracks/builtin_tracks.h"
#include "tracks/corner_names.h"
#include "tracks/section_corners.h"
#include "tracks/section_lookup.h"

namespace tracks {
namespace {

std::string_view id_of(const LiveTrack& track) { return names::game(track.game).id; }

// Section data does not say left or right; the driver's laps did.
std::vector<names::CornerDefinition> corners_of_sections(database::Database& db, const LiveTrack& track,
                                                         const TrackSections& sections) {
    std::vector<names::CornerDefinition> corners = corners_of(sections);
    const auto overrides = database::get_corner_direction_overrides(db, {track.key});
    std::size_t changed = 0;
    for (names::CornerDefinition& corner : corners) {
        // When the overrides cannot be read, the corners keep the directions that came with the
        // sections.
        if (!overrides) break;
        const auto direction = overrides->find(corner.corner_number);
        // A direction that is already right is not counted, so the log speaks only of real
        // changes.
        if (direction == overrides->end() || direction->second == corner.direction) continue;
        corner.direction = direction->second;
        ++changed;
    }
    if (changed != 0)
        log_info("[CVX-3106] Applied {} persisted direction override(s) to CrewChief corners for {}", changed,
                 track.key);
    log_info("[CREWCHIEF] Loaded {} corners for {} ({})", corners.size(), track.key, id_of(track));
    return corners;
}

void add_ac_track(LiveCorners& best, const std::filesystem::path& home, const LiveTrack& track) {
    auto found = read_ac_track(platform::steam_game_folders(home, "assettocorsa"), track.name, track.layout);
    // Taken over even when the corners are already known, which is why the files are read before
    // the check for corners.
    if (found && found->pit_lane) best.pit_entry_m = found->pit_lane->entry_m;
    if (!best.corners.empty()) return;
    if (!found)
        return log_info("[AC_SPLINE] No fast_lane.ai for track '{}' layout {} (install or file not found)",
                        track.name, track.layout.value_or("none"));
    log_info("[AC_SPLINE] Loaded {} corners for {} ({}) from fast_lane.ai", found->corners.size(),
             found->display_name.value_or(track.name), track.name);
    best.corners = std::move(found->corners);
}

}

// What is read while the database is held, so that files are read without it.
struct LiveTrackCorners::Stored {
    LiveCorners best;
    std::vector<names::CornerDefinition> builtin;  // for when nothing else is found
};

std::optional<LiveTrackCorners::Stored> LiveTrackCorners::read_database(const LiveTrack& track) {
    // Held until this method returns. Whatever needs the database has to be copied into Stored by
    // then.
    const auto db = sources_.database.lock();
    Stored stored;
    stored.best.sections = lookup_track_sections(sources_.sections, track.game, track.name, track.layout);
    const database::LearnedList list{{track.key}, track.layout, std::string(id_of(track))};
    // A failed read and an empty list are treated alike: the next source gets its turn.
    if (auto learned = database::get_learned_corners(*db, list); learned && !learned->empty()) {
        const auto lap_length = database::learned_corners_lap_length(*db, list);
        stored.best.corners = std::move(*learned);
        stored.best.learned = true;
        // The names are worked out again at each load, from the lap that the corners were learned
        // on. If its length cannot be read it counts as unknown, and the naming falls back to the
        // lengths that its sources have.
        assign_corner_names({.game_id = id_of(track),
                             .track_key = track.key,
                             .sections = stored.best.sections,
                             .measured_lap_length = lap_length.value_or(std::nullopt)},
                            stored.best.corners);
        log_info("[CORNERS] Loaded {} learned corners for {}", stored.best.corners.size(), track.key);
    } else if (stored.best.sections) {
        stored.best.corners = corners_of_sections(*db, track, *stored.best.sections);
    } else if (find_builtin_track(names::fold_name_accents(track.key))) {
        // Folding serves only the search in the built-in list; the database is asked with the key
        // as it is.
        auto builtin = database::get_corners_for_track(*db, {track.key});
        if (!builtin) {
            report_busy(track, builtin.error().text);
            // Not an empty result, which would pass for a track without corners.
            return std::nullopt;
        }
        // Kept apart from best, because the game's own files are still to be tried and
        // add_ac_track does not replace corners that are already there.
        stored.builtin = std::move(*builtin);
    }
    return stored;
}

std::optional<LiveCorners> LiveTrackCorners::choose(const LiveTrack& track) {
    // Held for the whole choice, so it also covers the flag and the set that the two report
    // methods change.
    const std::lock_guard guard(one_at_a_time_);
    auto stored = read_database(track);
    if (!stored) return std::nullopt;
    LiveCorners& best = stored->best;
    // The lock on the database is gone by now, so slow file reads do not hold up its other users.
    if (track.game == names::GameKind::AC) add_ac_track(best, sources_.home, track);
    if (best.corners.empty()) best.corners = std::move(stored->builtin);
    if (best.corners.empty())
        report_no_corners(track);
    else
        log_info("Loaded {} corners for {}", best.corners.size(), track.key);
    // best is a reference into stored, so without the move the whole list would be copied.
    return std::move(best);
}

void LiveTrackCorners::report_busy(const LiveTrack& track, std::string_view reason) {
    // exchange sets the flag and returns its old value, so repeated failures do not fill the log.
    if (std::exchange(busy_reported_, true)) return;
    log_info("[CORNERS] Corner lookup for '{}' could not read the database ({}), retrying", track.key,
             reason);
}

void LiveTrackCorners::report_no_corners(const LiveTrack& track) {
    log_info("[CORNERS] No corner data found for track '{}' (db lookup name: '{}') - overlays will not work",
             track.name, track.key);
    // insert tells whether the key is new. The layout is not part of it, so two layouts under one
    // track name lead to a single report, while the log line above is written each time.
    if (!without_corners_.insert(fmt::format("{}|{}", id_of(track), track.name)).second) return;
    file_report(
        Report{.level = Report::Level::warning,
               .message = fmt::format("No corner data for track '{}' (db: '{}')", track.name, track.key)}
            .tag("track_display", track.name)
            .tag("track_db_name", track.key)
            .tag("game", std::string(id_of(track))));
}

}
