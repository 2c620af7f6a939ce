#pragma once
#include "telemetry/shared/penalties.h"

namespace telemetry {

// The driver looks on, and the game tells of the car in the picture. Its laps are not to be kept as his own,
// nor its finish to be told as his.
inline void note_that_it_is_watched(TelemetryData& frame) {
    frame.game_session_status = GameSessionStatus::MenuOrInactive;
    tell_outcome(frame, 0);
    tell_penalty(frame);
    frame.signs.has_finished = false;
}

}
