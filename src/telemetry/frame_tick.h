#pragma once
#include "base/clock.h"
#include "names/games.h"
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/packet_monitor.h"
#include "telemetry/reader/telemetry_reader.h"
#include "telemetry/story/drive_events.h"

#include <cstdint>
#include <memory>
#include <string_view>

namespace settings {
struct Config;
}

namespace telemetry {

// How often the costly work is done, in frames; the user trades detail for speed.
struct FrameDivisors {
    std::uint32_t overlays = 1, input_traces = 1, coaching = 1;
};

// One frame with everything that belongs to it. Made once a tick and handed to each step of the loop in turn;
// whoever keeps the frame shares it.
struct FrameTick {
    std::shared_ptr<const TelemetryData> frame;
    std::shared_ptr<const settings::Config> settings;
    names::GameKind game = names::GameKind::ACC;  // of the connected reader
    std::string_view game_name;                   // as the reader calls itself
    LapPhase phase = LapPhase::PreSession;
    DriveEvents events;
    Instant at;
    // Seconds, on the clock that lines and cooldowns go by; it starts again with each connection.
    double now = 0;
    std::uint32_t tick = 0;  // of the loop
    FrameDivisors divisors;
    std::optional<PerformanceSnapshot> arrival;  // none: somebody else held the monitor in this tick
    bool spectator = false;                      // the program watches and drives nothing
};

}
