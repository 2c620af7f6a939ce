#pragma once
#include "app/subsystems/driving.h"
#include "app/subsystems/setups.h"
#include "overlays/builder.h"
#include "overlays/layouts.h"

namespace app {

struct Overlays {
    Overlays(AppState& state, settings::SettingsStore& settings, Coaching& coaching, Game& game,
             Driving& driving, const Setups& setups);

    // For the broadcast to fill in
    overlays::BuilderHooks hooks;
    Guarded<overlays::VirtualSafetyCar> safety_car;

    overlays::WindowManager windows;
    overlays::Layouts layouts;
    overlays::Builder builder;
    std::jthread monitor_watch;
    std::shared_ptr<void> positioning_watch;
};

}
