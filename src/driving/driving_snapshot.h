#pragma once
#include "base/clock.h"
#include "driving/fuel_figures.h"
#include "driving/kerb_figures.h"
#include "driving/next_stop.h"
#include "driving/session_figures.h"
#include "driving/setup_figures.h"
#include "driving/standings/race_place.h"
#include "driving/steering_figures.h"
#include "telemetry/frame/telemetry_data.h"

#include <memory>
#include <optional>

namespace driving {

struct Weakness;

struct SectorTime {
    std::optional<double> time;  // s, when it was last driven
    std::optional<double> best;  // ... and the one to beat then
};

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
    std::optional<float> pace;          // s, of a normal lap now
    std::optional<float> fuel_per_lap;  // l
    std::optional<float> laps_to_go;    // from here to the end of the race
    float laps_to_green = 0;            // before the race begins, on the same fuel
    bool end_is_guessed = false;        // good enough to plan with, and nothing to tell as a fact

    float green_at_ms = 0;     // when the race began, on the game's clock of the session
    float track_length_m = 0;  // 0: not known
    SetupFigures for_the_setup{};
    FuelOutlook fuel{};
    FuelStopPlan fuel_stop{};             // what he needs at his stop
    std::optional<NextStop> next_stop{};  // ... and whether he has to make one
    std::array<SectorTime, 3> sectors{};
    std::optional<SteeringFigures> steering{};
    SteeringResponseFigures steering_response{};
    KerbFigures kerbs{};
    std::optional<float> last_brake_offset_m{};      // positive: later than on the best lap
    std::shared_ptr<const Weakness> top_weakness{};  // on this track
    SessionFigures figures{};

    // As it is told: the lap that the car is on counts. None where it would be a guess.
    [[nodiscard]] std::optional<std::int32_t> whole_laps_to_go() const;
};

}
