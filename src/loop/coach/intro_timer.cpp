/*
 * Times ten seconds from the first frame faster than 5; a slower frame answers false but leaves
 * the clock running, so stops count.
 */
#include "loop/coach/intro_timer.h"

#include "base/log.h"

namespace loop {

bool IntroTimer::step(const telemetry::TelemetryData& frame, double now) {
    constexpr double delay_s = 10;
    if (frame.speed <= 5) return false;
    if (!driving_since_ || now < *driving_since_) {  // the session's clock may have begun again
        driving_since_ = now;
        log_info("[SESSION_INTRO] First driving detected, intro in {}s", delay_s);
    }
    return now - *driving_since_ >= delay_s;
}

}
