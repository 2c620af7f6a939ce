#pragma once
#include "coaching/queue/modes.h"
#include "driving/driving_snapshot.h"
#include "overlays/feeds/field.h"
#include "telemetry/frame_tick.h"

class Texts;
namespace driving {
class FuelTracker;
struct LiveTrack;
}

namespace overlays {

// All that the feeds of one tick are made of. The driving step's figures are those of the tick before, and
// empty for a spectator.
struct Moment {
    const telemetry::FrameTick& tick;
    const telemetry::TelemetryData& frame;
    const Field& field;
    const driving::DrivingSnapshot& driving;
    const driving::LiveTrack& track;
    const driving::FuelTracker& fuel;
    const Texts& texts;
    coaching::MentalState state_of_mind = coaching::MentalState::calm;
    float green_at_ms = 0;  // when the race began, on the clock of `frame.session`
};

}
