#pragma once
#include "base/clock.h"
#include "driving/standings/race_place.h"
#include "telemetry/frame/telemetry_data.h"

#include <memory>
#include <optional>

namespace driving {

struct Weakness;

// The figures of the driving step and its analyses, for overlays, answers and commands on any thread:
// `coaching_state.driving.get()`. Made anew at the end of each tick that the driver drives, whatever the
// coach may say; empty from a session's reset until then.
//
// An analysis adds its own in `void publish(const Tick&, DrivingSnapshot&) const`. That runs thirty times a
// second: what is large or costly is worked out when it changes, and shared by pointer. This header includes
// no analysis.
struct DrivingSnapshot {
    std::optional<Instant> at;              // of its tick; none: it is empty
    telemetry::SessionOpponents standings;  // in the order of the race and with every gap
    RacePlace place;

    // None until laps have shown it
    std::optional<float> pace;                     // s, of a normal lap now
    std::optional<float> fuel_per_lap;             // l
    std::optional<float> laps_to_go;               // from here to the end of the race
    std::shared_ptr<const Weakness> top_weakness;  // on this track
};

}
