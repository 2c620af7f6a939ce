#pragma once
#include "coaching/segments/best_segments.h"

// Who comes slower out of one corner brakes later for the next one, and who comes faster brakes sooner. That
// is no fault: what was lost was lost in the corner before.
namespace coaching {

// The pass held against the best one as that may have been, had it come with his speed
[[nodiscard]] SegmentResult with_arrival(SegmentResult pass);

}
