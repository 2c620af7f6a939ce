#pragma once
#include "database/driving/track_geometry.h"

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace tracks {

struct GeometryInput {
    std::string track;
    std::string game;
    std::vector<std::vector<database::DistancePosition>> laps;
    // Where other cars were, piece by piece; an empty piece is the last. They show how wide the track is.
    std::function<std::vector<database::WorldPoint>()> next_opponents;
    float step_m = 3;
    std::uint32_t full_confidence_laps = 5;
};

// The centre line of a track and the widths beside it, from laps that were driven there. None: the laps do
// not add up to one. `updated_at` is left to who stores it.
[[nodiscard]] std::optional<database::TrackGeometry> build_track_geometry(const GeometryInput& input);

}
