/*
 * Builds the geometry of a track from its stored laps, and lists the names of its learned corners
 * for a viewer. A build runs one way: the track name becomes a key, a separate reader opens, laps
 * are picked, their positions and the opponents' points go to build_track_geometry, and the result
 * is saved and summed up as GeometryStats. The shared store is locked only to learn which files to
 * open and, at the end, to save. Corner names take another path, over the caller's own connection.
 */
#include "tracks/track_viewer.h"

#include "base/log.h"
#include "base/texts.h"
#include "database/corners/corner_lists.h"
#include "names/track_identity.h"
#include "tracks/corner_names.h"
#include "tracks/section_lookup.h"
#include "tracks/track_geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace tracks {
namespace {

using database::Database;

constexpr std::size_t fewest_laps = 20;

// A connection of its own: neither the loop nor a page waits for the build.
Result<Database> open_reader(Guarded<Database>& store) {
    // The lock covers just these two reads. The files are opened after it is released, so others
    // can use the store meanwhile.
    const auto [files, program] =
        store.with([](Database& db) { return std::pair(db.files(), db.program()); });
    auto reader = TRY(Database::open_read_only(files, program));
    TRY(reader.attach_samples());
    return reader;
}

// The slowest laps were driven off the line.
std::vector<std::int64_t> fastest(std::vector<std::int64_t> laps) {
    // Cuts from the back, so the ids must come fastest first. 30 laps keep ceil(25.5) = 26; for 21
    // the share would be 18, but the floor of 20 wins. On a list shorter than 20 the resize would
    // add ids of 0, which is why the caller turns such lists away first.
    const auto most = static_cast<std::size_t>(std::ceil(0.85 * static_cast<double>(laps.size())));
    laps.resize(std::max(most, fewest_laps));
    return laps;
}

Result<std::optional<database::TrackGeometry>> build(Database& reader, const std::string& track,
                                                     const std::string& game,
                                                     const std::vector<std::int64_t>& lap_ids) {
    GeometryInput input{.track = track, .game = game};
    for (const std::int64_t lap : lap_ids)
        input.laps.push_back(TRY(database::get_lap_positions_by_distance(reader, lap)));
    auto next = lap_ids.begin();
    // Hands out one lap's points per call. Laps without points, or whose read failed, are skipped,
    // because an empty piece means that no more will come. The lambda holds `next`, `lap_ids` and
    // `reader` by reference, so it must not outlive this call.
    input.next_opponents = [&] {
        std::vector<database::WorldPoint> points;
        while (points.empty() && next != lap_ids.end())
            points = database::get_opponent_world_points(reader, *next++).value_or(points);
        return points;
    };
    log_info("[GEOMETRY] Building {} ({}): {} laps, {} opponent cloud points", track, game, lap_ids.size(),
             database::count_opponent_world_points(reader, lap_ids).value_or(0));
    return build_track_geometry(input);
}

// One threshold for the mean width and for the count of low-confidence stations, so both figures
// split the stations alike. Exactly 0.5 is certain.
bool is_certain(const database::Station& station) { return station.confidence >= 0.5F; }

float mean_width(const std::vector<database::Station>& stations) {
    double sum = 0, count = 0;
    for (const database::Station& station : stations) {
        if (!is_certain(station)) continue;
        // The two halves add up to the full width: 5 and 6 count as 11.
        sum += station.half_width_l + station.half_width_r;
        ++count;
    }
    return count > 0 ? static_cast<float>(sum / count) : 0;
}

float elevation_range(const std::vector<database::Station>& stations) {
    float lowest = std::numeric_limits<float>::infinity(), highest = -lowest;
    for (const database::Station& station : stations) {
        // A station without a height falls back to the current extreme and changes nothing.
        // Heights of 12, none and 30 give 18; with no heights at all, highest stays at minus
        // infinity, below lowest, and the range is 0.
        lowest = std::min(lowest, station.cy.value_or(lowest));
        highest = std::max(highest, station.cy.value_or(highest));
    }
    return highest >= lowest ? highest - lowest : 0;
}

GeometryStats stats_of(const database::TrackGeometry& geometry) {
    const auto& stations = geometry.stations;
    return {.track = geometry.track,
            .game = geometry.game,
            .built = true,
            .lap_count = geometry.lap_count,
            .station_count = stations.size(),
            .low_confidence_stations =
                stations.size() - static_cast<std::size_t>(std::ranges::count_if(stations, is_certain)),
            .track_length = geometry.track_length,
            .mean_width = mean_width(stations),
            .elevation_range = elevation_range(stations),
            .message = "ok"};
}

}

Result<GeometryStats> recompute_track_geometry(Guarded<Database>& store, const Texts& texts,
                                               const ViewedTrack& viewed) {
    if (viewed.game.empty()) return fail("{}", texts.translate("track.geom.game_required"));
    const std::string track = names::resolve_track_alias(viewed.track).key;
    // Too few laps, or laps that make no geometry, are an answer and not an error: `built` stays
    // false and the message says why.
    const auto not_built = [&](std::string reason) {
        return GeometryStats{.track = track, .game = viewed.game, .message = std::move(reason)};
    };
    Database reader = TRY(open_reader(store));
    const auto laps = TRY(database::get_sampled_laps_for_track(reader, {track}, viewed.game));
    if (laps.size() < fewest_laps)
        return not_built(
            texts.translate("track.geom.need_more_laps",
                            {{"min", std::to_string(fewest_laps)}, {"have", std::to_string(laps.size())}}));
    auto geometry = TRY(build(reader, track, viewed.game, fastest(laps)));
    if (!geometry) return not_built(texts.translate("track.geom.no_converge"));
    geometry->updated_at = reader.now();
    TRY(store.with([&](Database& db) { return database::save_track_geometry(db, *geometry); }));

    const GeometryStats stats = stats_of(*geometry);
    log_info(
        "[GEOMETRY] CVX-3488 recompute {}/{}: {} laps, {} stations ({} low-confidence), len {:.0f}m, mean "
        "width "
        "{:.1f}m, elev range {:.1f}m",
        stats.track, stats.game, stats.lap_count, stats.station_count, stats.low_confidence_stations,
        stats.track_length, stats.mean_width, stats.elevation_range);
    return stats;
}

std::vector<ViewerCornerName> get_corner_names(Database& db, const SectionData& sections,
                                               const ViewedTrack& viewed,
                                               const std::optional<std::string>& layout, bool with_numbered) {
    const auto game = names::game_id_from_str(viewed.game);
    const std::string track = names::resolve_track_alias(viewed.track).key;
    const database::LearnedList list{.track = {track}, .layout = layout, .game = viewed.game};
    auto corners = database::get_learned_corners(db, list);
    // A failed read costs only the names: the caller gets an empty list, and the reason goes to
    // the log.
    if (!corners) {
        log_info("[CORNER_NAMES] learned corners read failed for {}: {}", track, corners.error().text);
        return {};
    }
    // Works on the corners in place, so it must run before the filter below compares names. An
    // unknown game passes no sections, and a lap length that cannot be read counts as not
    // measured.
    assign_corner_names(
        {.game_id = viewed.game,
         .track_key = track,
         .sections = game ? lookup_track_sections(sections, *game, viewed.track, layout) : nullptr,
         .measured_lap_length = database::learned_corners_lap_length(db, list).value_or(std::nullopt)},
        *corners);
    std::vector<ViewerCornerName> names;
    // Corner 7 still called "Turn 7" has no name of its own and is left out unless with_numbered
    // is set.
    for (const names::CornerDefinition& corner : *corners)
        if (with_numbered || corner.corner_name != fmt::format("Turn {}", corner.corner_number))
            names.push_back({.name = corner.corner_name,
                             .start_m = static_cast<float>(corner.distance_entry),
                             .end_m = static_cast<float>(corner.distance_exit)});
    return names;
}

}
