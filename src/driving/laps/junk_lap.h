#pragma once
#include "driving/laps/lap_activity.h"
#include "telemetry/story/drive_events.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace driving {

// What decides whether anybody can learn from a lap.
struct LapFacts {
    telemetry::DrivenLap driven;
    bool is_race = false;
    bool has_flashback = false;
    bool was_neutralized = false;
    bool is_wet = false;
    std::uint32_t easy_frames = 0;  // of those in `signals`
    std::uint8_t pit_sectors = 0;
    std::optional<double> best;          // s, of the driver on this track in this car
    double reference = 0;                // s, the driver's pace in this session
    std::optional<double> session_best;  // s
    std::optional<LapSignals> signals;
};

struct Exclusion {
    std::string_view reason;       // as it is stored
    std::uint8_t sector_mask = 0;  // the sectors that are spoilt, bit 0 for sector 1; 0: all of the lap
};
// None: a good lap.
[[nodiscard]] std::optional<Exclusion> exclusion_of(const LapFacts& lap);

}
