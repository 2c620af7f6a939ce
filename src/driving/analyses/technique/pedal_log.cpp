/*
 * Writes one diagnostic log line with the session kind, speed, pedals, steering and traction
 * control whenever its cooldown has run out.
 */
#include "driving/analyses/technique/pedal_log.h"

#include "base/log.h"

namespace driving {

void PedalLog::judge(const Tick& tick, Lines&) {
    if (!entry_.start_if_due(tick.now)) return;
    const telemetry::TelemetryData& frame = tick.frame;
    // Null when traction control is not told; the log then shows a dash.
    const float* tc = frame.tc.if_told();
    log_info("[L2-DIAG] session={} | speed={:.0f} throttle={:.2f} brake={:.2f} steer={:.2f} tc={}",
             tick.qualifying ? "QUALI"
             : tick.race     ? "RACE"
                             : "PRACTICE",
             frame.speed, frame.throttle, frame.brake, frame.steer_angle,
             tc ? fmt::format("{:.2f}", *tc) : "-");
}

}
