#include "loop/frozen_data.h"

#include "base/log.h"

#include <utility>

namespace loop {

bool FrozenData::step(const telemetry::TelemetryData& frame) {
    constexpr std::uint32_t frozen_from = 121;
    const Seen now{{frame.distance, frame.speed, frame.rpms}, frame.player_world_position};
    const bool still = std::exchange(last_, now) == now && frame.speed > 5;
    const bool was_frozen = still_ticks_ >= frozen_from;
    still_ticks_ = still ? still_ticks_ + 1 : 0;
    if (was_frozen && !still) log_info("[TELEMETRY] Data resumed after frozen period");
    if (still_ticks_ == frozen_from)
        log_info(
            "[TELEMETRY] Data appears frozen (position unchanged for 120 ticks at speed > 5 km/h), "
            "suppressing coaching");
    return still_ticks_ >= frozen_from;
}

}
