#include "loop/caution.h"

#include "base/log.h"
#include "base/record/json.h"

namespace loop {

void Caution::step(const telemetry::TelemetryData& frame) {
    const Seen now{frame.session.safety_car_status, frame.session.global_yellow};
    if (now == last_) return;
    log_info("[CAUTION] safety_car_status={} global_yellow={} (was {})", to_json(now.safety_car),
             to_json(now.yellow), last_ ? to_json(last_->safety_car) : "none");
    last_ = now;
}

}
