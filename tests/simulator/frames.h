#pragma once
#include "drive.h"
#include "telemetry/frame/telemetry_data.h"

#include <vector>

// A drive in the words that all simulators share, for tests that want a lap and no simulator.
namespace simulator {

// The moment as its player's car knows it.
[[nodiscard]] telemetry::TelemetryData frame_of(const Moment& moment);

// One every 33 ms, as the program's loop takes them.
[[nodiscard]] std::vector<telemetry::TelemetryData> frames(const Drive& drive, double from, double to);

// The given lap of the player's car, counting from 1, from line to line.
[[nodiscard]] std::vector<telemetry::TelemetryData> lap_as_frames(const Drive& drive, int lap);

}
