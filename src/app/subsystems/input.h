#pragma once
#include "app/state.h"
#include "input/buttons/input_processor.h"
#include "input/haptics/engine.h"
#include "input/haptics/outputs.h"
#include "input/pedals/pedal_reader.h"

namespace driving {
struct CoachingState;
}

namespace app {

struct Overlays;

// Keys, wheel buttons, pedals and shakers.
struct Input {
    Input(AppState& state, settings::SettingsStore& settings, driving::CoachingState& coaching_state,
          Overlays& overlays);

    input::InputProcessor buttons;
    input::PedalReader pedals;
    std::jthread keyboard, controllers;
    input::HapticEngine haptics;
    input::HapticOutputs haptic_outputs;
};

}
