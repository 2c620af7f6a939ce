/*
 * Declares the driving subsystem, which itself owns only the coaching state; the step and its
 * writers are kept in AppState.
 */
#pragma once
#include "app/subsystems/coaching.h"
#include "app/subsystems/game.h"
#include "app/subsystems/setups.h"
#include "app/subsystems/tracks.h"
#include "driving/coaching_state.h"

namespace performance {
class HardwareCache;
}
namespace voice {
class Voice;
}

namespace app {

struct Driving {
    Driving(AppState& state, Storage& storage, Coaching& coaching, const Tracks& tracks, Game& game,
            Setups& setups, voice::Voice& voice, const performance::HardwareCache& hardware);

    /* The step and the setups hold it by reference. */
    driving::CoachingState coaching_state;
};

}
