#pragma once
#include "database/database.h"

#include <span>

namespace database {

extern const Sql track_geometry_tables;

// One point of a track's centre line. World coordinates and widths in metres, y is the height, angles in
// radians. What no lap has shown is absent or 0.
struct Station {
    float s = 0;  // along the lap
    std::optional<float> cx;
    std::optional<float> cy;
    std::optional<float> cz;
    float half_width_l = 0;  // by the sign of the line's normal, not by the driver's left and right
    float half_width_r = 0;
    std::optional<float> heading;
    float curvature = 0;  // per metre, without a sign
    float banking = 0;    // metres of height for each metre to the side
    std::optional<float> elevation;
    std::uint32_t sample_count = 0;  // laps
    float confidence = 0;            // 0 to 1
};
constexpr auto description(Of<Station>) {
    using S = Station;
    return record(
        "Station", field<&S::s>(required), field<&S::cx>(required), field<&S::cy>(required),
        field<&S::cz>(required), field<&S::half_width_l>(required), field<&S::half_width_r>(required),
        field<&S::heading>(required), field<&S::curvature>(required), field<&S::banking>(required),
        field<&S::elevation>(required), field<&S::sample_count>(required), field<&S::confidence>(required));
}

struct TrackGeometry {
    std::string track;
    std::string game;
    std::uint32_t version = 0;
    std::uint32_t lap_count = 0;
    float track_length = 0;
    float step_m = 0;  // from station to station
    std::int64_t updated_at = 0;
    std::vector<Station> stations;
};
constexpr auto description(Of<TrackGeometry>) {
    using T = TrackGeometry;
    return record("TrackGeometry", field<&T::track>(), field<&T::game>(), field<&T::version>(),
                  field<&T::lap_count>(), field<&T::track_length>(), field<&T::step_m>(),
                  field<&T::updated_at>(), field<&T::stations>());
}
// One for each track and game.
Result<> save_track_geometry(Database& db, const TrackGeometry& geometry);
Result<std::optional<TrackGeometry>> get_track_geometry(Database& db, const TrackName& track,
                                                        std::string_view game);

// ---- what it is built from -------------------------------------------------------------------------------

// Clean laps with recorded positions, the fastest first. Without a game those of all games.
Result<std::vector<std::int64_t>> get_sampled_laps_for_track(Database& db, const TrackName& track,
                                                             std::optional<std::string_view> game);

struct DistancePosition {
    float distance = 0;
    float x = 0;
    float y = 0;
    float z = 0;
};
constexpr auto description(Of<DistancePosition>) {
    using P = DistancePosition;
    return record("DistancePosition", field<&P::distance>(), field<&P::x>(), field<&P::y>(), field<&P::z>());
}
Result<std::vector<DistancePosition>> get_lap_positions_by_distance(Database& db, std::int64_t lap_id);

struct WorldPoint {
    float x = 0;
    float y = 0;
    float z = 0;
};
constexpr auto description(Of<WorldPoint>) {
    return record("WorldPoint", field<&WorldPoint::x>(), field<&WorldPoint::y>(), field<&WorldPoint::z>());
}
// Where the other cars were during a lap. Of a long history this is too much to hold at once.
Result<std::vector<WorldPoint>> get_opponent_world_points(Database& db, std::int64_t lap_id);
Result<std::int64_t> count_opponent_world_points(Database& db, std::span<const std::int64_t> lap_ids);

}
