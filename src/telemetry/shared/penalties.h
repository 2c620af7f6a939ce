#pragma once
#include "telemetry/frame/telemetry_data.h"

namespace telemetry {

// Many games number it alike: 0 as long as he drives, 1 when he has taken the flag. What follows is not the
// same. Disqualified, 0: another sign says it.
inline void tell_outcome(TelemetryData& frame, std::uint8_t status, std::uint8_t disqualified = 0) {
    frame.finish_status = status;
    frame.outcome = status == 0              ? Outcome::open
                    : status == 1            ? Outcome::finished
                    : status == disqualified ? Outcome::disqualified
                                             : Outcome::retired;
}

// Of a game that counts what is to be served, and tells the seconds that the flag adds beside it
inline void tell_penalty(TelemetryData& frame, bool is_disqualified) {
    frame.penalty = is_disqualified                   ? Penalty::disqualification
                    : frame.penalty_type != 0         ? Penalty::to_serve
                    : frame.penalty_time_seconds >= 1 ? Penalty::added_time
                                                      : Penalty::none;
}
inline void tell_penalty(TelemetryData& frame) {
    tell_penalty(frame, frame.outcome == Outcome::disqualified);
}

// ... and how it is served, unless there is one of each
inline void tell_service(TelemetryData& frame, bool drive_through, bool stop_and_go) {
    if (frame.penalty != Penalty::to_serve || drive_through == stop_and_go) return;
    frame.penalty = drive_through ? Penalty::drive_through : Penalty::stop_and_go;
}

}
