#pragma once
#include "base/guarded.h"
#include "base/record/describe.h"
#include "base/result.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class Texts;
namespace database {
class Database;
}

// What the page that shows a track from above asks for.
namespace tracks {

struct SectionData;

struct GeometryStats {
    std::string track;  // key
    std::string game;
    bool built = false;
    std::uint32_t lap_count = 0;
    std::uint64_t station_count = 0;
    std::uint64_t low_confidence_stations = 0;
    float track_length = 0;     // metres, like the next two
    float mean_width = 0;       // where it is certain
    float elevation_range = 0;  // from the lowest to the highest point
    std::string message;        // "ok", or why nothing was built
};
constexpr auto description(Of<GeometryStats>) {
    using G = GeometryStats;
    return record("GeometryStats", field<&G::track>(), field<&G::game>(), field<&G::built>(),
                  field<&G::lap_count>(), field<&G::station_count>(), field<&G::low_confidence_stations>(),
                  field<&G::track_length>(), field<&G::mean_width>(), field<&G::elevation_range>(),
                  field<&G::message>());
}

struct ViewedTrack {
    std::string track;  // any name of it
    std::string game;
};

// Builds the track's geometry from all clean laps and stores it. Takes seconds, in which the database is
// free.
Result<GeometryStats> recompute_track_geometry(Guarded<database::Database>& store, const Texts& texts,
                                               const ViewedTrack& viewed);

struct ViewerCornerName {
    std::string name;
    float start_m = 0;
    float end_m = 0;
};
constexpr auto description(Of<ViewerCornerName>) {
    using C = ViewerCornerName;
    return record("ViewerCornerName", field<&C::name>(), field<&C::start_m>(), field<&C::end_m>());
}
// The learned corners that have more of a name than their number, or all of them.
[[nodiscard]] std::vector<ViewerCornerName> get_corner_names(database::Database& db,
                                                             const SectionData& sections,
                                                             const ViewedTrack& viewed,
                                                             const std::optional<std::string>& layout = {},
                                                             bool with_numbered = false);

}
