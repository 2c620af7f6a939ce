#pragma once
#include "tracks/ac_ai_line.h"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tracks {

// Where the pit lane leaves and joins the track, along the lap, and how long it is itself. Metres.
struct AcPitLane {
    float entry_m = 0;
    float exit_m = 0;
    float length_m = 0;
};

// What Assetto Corsa's own files say about a track. There is always a corner.
struct AcTrack {
    std::vector<names::CornerDefinition> corners;
    std::optional<std::string> display_name;
    std::optional<AcPitLane> pit_lane;
};

// Looks below the first of these install folders that has the track. None when there is no usable line.
[[nodiscard]] std::optional<AcTrack> read_ac_track(std::span<const std::filesystem::path> install_folders,
                                                   std::string_view track,
                                                   std::optional<std::string_view> layout);

}
