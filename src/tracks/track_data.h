#pragma once
#include "tracks/section_data.h"
#include "tracks/track_briefings.h"

namespace tracks {

// What the program carries about circuits: made once at start, and handed to whoever reads it.
struct TrackData {
    TrackBriefings briefings = built_in_track_briefings();
    SectionData sections = built_in_section_data();
};

}
