#include "driving/analyses/car/weight_transfer.h"

#include "tracks/corner_position.h"

#include <cmath>
#include <utility>

namespace driving {

void WeightTransfer::judge(const Tick& tick, Lines& lines) {
    const telemetry::TelemetryData& frame = tick.frame;
    const float braking = -frame.g_lon, turning = std::fabs(frame.g_lat);
    const bool is_slow = frame.speed < 60;
    const bool was_calm = std::exchange(is_calm_, is_slow || (braking < 0.1F && turning < 0.125F));
    if (is_slow) return;
    tick.technique.watched_for(coaching::LoopAction::brake_then_turn);
    if (!was_calm || !(braking > 0.2F && turning > 0.25F)) return;
    tick.technique.add_fault("weight.simultaneous", {"simultaneous_g", "g", turning});
    if (!tick.in_corner || !line_.start_if_due(tick.now, tick.cooldown_factor())) return;
    lines.add({.key = "weight.simultaneous",
               .values = {{"corner",
                           tracks::corner_label(tick.texts, *tick.in_corner, tick.coaching.corner_naming)}},
               .expiry_s = 8,
               .category = "weight_transfer",
               .corner_number = tick.in_corner->corner_number});
}

}
