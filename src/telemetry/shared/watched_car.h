#pragma once
#include "telemetry/frame/telemetry_data.h"

namespace telemetry {

// The driver looks on, and the game tells of the car in the picture. Its laps are not to be kept as his own,
// nor its finish to be told as his.
inline void note_that_it_is_watched(TelemetryData& frame) {
    frame.game_session_status = GameSessionStatus::MenuOrInactive;
    frame.finish_status = 0;
    frame.signs.has_finished = false;
}

}
