#pragma once
#include "names/corner.h"
#include "tracks/section_data.h"

#include <cstddef>
#include <vector>

namespace tracks {

// The corner that a section is; `index` counts from 0, `track_length` is in metres.
[[nodiscard]] names::CornerDefinition corner_definition_from_section(const RawSection& section,
                                                                     std::size_t index, float track_length);
[[nodiscard]] std::vector<names::CornerDefinition> corners_of(const TrackSections& track);

}
