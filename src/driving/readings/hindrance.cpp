/*
 * Names the one thing that hinders the driver and goes on naming it for 3 s after it has ended.
 * Both timers run on every frame, even under a yellow flag, before one cause is chosen.
 */
#include "driving/readings/hindrance.h"

#include "telemetry/frame/session_codes.h"

namespace driving {
namespace {

// `since` is the start of an unbroken spell, and one frame without it starts the count again. Off
// the track from 10.0 s on counts from 10.5 s.
bool has_lasted(std::optional<double>& since, bool is_so, double seconds, double now) {
    if (!is_so)
        since.reset();
    else if (!since)
        since = now;
    return since && now - *since >= seconds;
}

}

Hindrance Hindrances::step(const telemetry::TelemetryData& frame, bool is_held_up, double now) {
    constexpr double excursion_s = 0.5;  // two wheels over a kerb for a moment are none
    constexpr double in_traffic_s = 3;   // nor does a car that he passes at once hold him up
    constexpr double back_at_speed_s = 3;
    const bool is_off = has_lasted(off_since_, frame.is_off_track, excursion_s, now);
    const bool is_in_traffic = has_lasted(held_up_since_, is_held_up, in_traffic_s, now);
    // The order is the rank: a yellow flag hides the others and needs no time to count.
    const Hindrance here = frame.session.flag_status == telemetry::flag_status::yellow
                               ? Hindrance::yellow_flag
                           : is_off        ? Hindrance::off_road
                           : is_in_traffic ? Hindrance::slower_car
                                           : Hindrance::none;
    if (here != Hindrance::none) {
        last_ = here;
        last_at_ = now;
    } else if (now < last_at_ || now - last_at_ > back_at_speed_s) {
        last_ = Hindrance::none;
    }
    return last_;
}

}
