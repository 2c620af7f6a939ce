#pragma once
#include "telemetry/frame/session.h"

namespace telemetry {

// Who may use the pit lane in the phases of a full-course yellow, as the games of one old engine number them:
// 1 pending, 2 closed, 3 for the leader's lap, 4 open for all. With 5, the last lap behind the safety car,
// the rule ends: by that the driver is told of the restart.
[[nodiscard]] constexpr std::optional<PitLaneRule> pit_lane_under_caution(std::int32_t phase) {
    if (phase == 1 || phase == 2) return PitLaneRule::Closed;
    if (phase == 3) return PitLaneRule::LeadLapOnly;
    return phase == 4 ? std::optional(PitLaneRule::Open) : std::nullopt;
}

}
