#pragma once
#include "names/corner.h"

#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace tracks {

struct TrackSections;

struct CornerNameSources {
    std::string_view game_id;
    std::string_view track_key;                // of the track's identity
    const TrackSections* sections = nullptr;   // of the track, if there are any
    std::optional<float> measured_lap_length;  // metres: the lap that the corners' distances were measured on
};
// Gives corners that have only numbers the names that drivers know, by where on the lap they lie. Marks
// chicanes, and takes over the flags of the sections. A corner without a name is "Turn 7".
void assign_corner_names(const CornerNameSources& track, std::span<names::CornerDefinition> corners);

[[nodiscard]] bool is_chicane_name(std::string_view name);

// For each detected lap fraction the reference that lies nearest, within the tolerance; each reference is
// given away once, closer pairs first. A lap is a circle: 0.99 and 0.01 are 0.02 apart.
[[nodiscard]] std::vector<std::optional<std::size_t>> match_by_lap_fraction(std::span<const float> references,
                                                                            std::span<const float> detected,
                                                                            float tolerance);

}
