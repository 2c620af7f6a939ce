#pragma once
#include "base/guarded.h"
#include "database/database.h"
#include "names/corner.h"
#include "names/games.h"
#include "tracks/section_data.h"

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace tracks {

struct LiveTrack {
    names::GameKind game = names::GameKind::ACC;
    std::string name;  // as the game reports it, like the layout
    std::optional<std::string> layout;
    std::string key;  // of the track's identity
};

struct LiveCorners {
    std::vector<names::CornerDefinition> corners;  // empty: nobody knows any
    bool learned = false;
    const TrackSections* sections = nullptr;  // what the corners were made or named from
    std::optional<float> pit_entry_m = {};    // along the lap
};

// Finds the corners of the track that is being driven: those that the driver's own laps taught, else those of
// the section data, else those of Assetto Corsa's AI line, else the built-in ones.
class LiveTrackCorners {
public:
    struct Sources {
        const SectionData& sections;
        Guarded<database::Database>& database;
        std::filesystem::path home;  // where Steam is looked for
    };
    explicit LiveTrackCorners(const Sources& sources) : sources_(sources) {}

    // Waits for the database and reads files; from any thread. None: the database failed; ask again.
    [[nodiscard]] std::optional<LiveCorners> choose(const LiveTrack& track);

private:
    struct Stored;
    [[nodiscard]] std::optional<Stored> read_database(const LiveTrack& track);
    void report_busy(const LiveTrack& track, std::string_view reason);
    void report_no_corners(const LiveTrack& track);

    Sources sources_;
    std::mutex one_at_a_time_;
    bool busy_reported_ = false;
    std::set<std::string> without_corners_;  // games and tracks that were reported
};

}
