#pragma once
#include "coaching/segments/best_segments.h"

// Worn tires, or a road that is cold or a little damp, take speed from every corner alike. That is no fault
// in any of them: who then brakes as late as on his best lap, or carries its speed, leaves the road.
namespace coaching {

// What a pass has of the best one
struct GripShare {
    double speed = 1;    // at the apex
    double braking = 1;  // the way from the brake point to there: more than 1 with less grip
};
// None: he did not brake for the corner in one of them.
[[nodiscard]] std::optional<GripShare> grip_share_of(const SegmentResult& pass);
inline constexpr std::size_t fewest_for_grip = 5;  // corners
// What most corners have in common. None: there is as much grip as ever, or too few corners tell.
[[nodiscard]] std::optional<GripShare> lost_grip(std::span<const GripShare> corners);

// The pass held against the best one as that may have been with so much grip. `left` is from lost_grip.
[[nodiscard]] SegmentResult with_grip(SegmentResult pass, const GripShare& left);

}
