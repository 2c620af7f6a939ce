/*
 * Registers the commands that give pages a track's briefing, its geometry and the names of its
 * corners. Briefings come from the loaded track data alone, so they need no database. Corner names
 * combine that data with the database, and geometry is read from the database or computed anew
 * through the write handle.
 */
#include "commands/all.h"
#include "database/driving/sessions_and_laps.h"
#include "database/open_at_start.h"
#include "names/track_identity.h"
#include "tracks/track_data.h"
#include "tracks/track_geometry.h"
#include "tracks/track_viewer.h"

namespace commands {
namespace {

struct BriefingOf {
    std::string track_name;
};
constexpr auto description(Of<BriefingOf>) {
    return record("BriefingOf", field<&BriefingOf::track_name>("trackName"));
}

struct ViewedTrack {
    std::string track;
    std::string game;
};
constexpr auto description(Of<ViewedTrack>) {
    return record("ViewedTrack", field<&ViewedTrack::track>(), field<&ViewedTrack::game>());
}

struct CornersOf {
    std::string track;
    std::string game;
    std::optional<std::int64_t> lap_id;  // of the layout that it was driven on
    std::optional<bool> numbered;        // those without a name, too
};
constexpr auto description(Of<CornersOf>) {
    return record("CornersOf", field<&CornersOf::track>(), field<&CornersOf::game>(),
                  field<&CornersOf::lap_id>("lapId"), field<&CornersOf::numbered>());
}

// The lap's layout and the names are read under one hold of the read handle.
std::vector<tracks::ViewerCornerName> corner_names(const CornersOf& asked, database::Store& store,
                                                   const tracks::TrackData& data) {
    return store.read.with([&](database::Database& db) {
        // No lap, a lap without a layout and a failed lookup all end as no layout. The page then
        // still gets an answer, though not one for a certain layout.
        const auto layout =
            asked.lap_id ? get_lap_layout(db, *asked.lap_id).value_or(std::nullopt) : std::nullopt;
        return tracks::get_corner_names(db, data.sections, {asked.track, asked.game}, layout,
                                        asked.numbered.value_or(false));
    });
}

// Copies the briefing that was found, so the answer does not point into the track data. An unknown
// track gives an empty answer, not an error.
std::optional<tracks::TrackBriefing> briefing_of(const tracks::TrackData& data, const BriefingOf& asked) {
    const auto* briefing = tracks::find_track_briefing(data.briefings, asked.track_name);
    return briefing ? std::optional(*briefing) : std::nullopt;
}

}

void add_tracks(Commands& commands) {
    commands.add<BriefingOf>(In::order, "get_track_briefing", briefing_of);
    commands.add<ViewedTrack>(
        In::pool, "recompute_track_geometry",
        [](const ViewedTrack& viewed, database::Store& store, const Texts& texts) {
            // Hands over the write handle itself and not an open database, so the function decides
            // when to lock it.
            return tracks::recompute_track_geometry(store.write, texts, {viewed.track, viewed.game});
        });
    commands.add<ViewedTrack>(
        In::pool, "get_track_geometry", [](const ViewedTrack& viewed, database::Store& store) {
            // Geometry is looked up by the key that the alias stands for, not by the name the page
            // sent. This is done before the read handle is taken.
            const names::TrackName track{names::resolve_track_alias(viewed.track).key};
            return store.read.with(
                [&](database::Database& db) { return database::get_track_geometry(db, track, viewed.game); });
        });
    commands.add<CornersOf>(In::pool, "get_corner_names", corner_names);
}

}
