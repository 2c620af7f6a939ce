#pragma once
#include "app/subsystems/driving.h"

#include <atomic>

namespace voice {
class Voice;
}

namespace app {

// The heartbeat. It starts once the windows stand, with the steps that the other subsystems have filled in.
struct Loop {
    Loop(AppState& state, settings::SettingsStore& settings, Coaching& coaching, voice::Voice& voice,
         Game& game, Driving& driving, const Setups& setups);

    std::atomic<std::uint64_t> heartbeat = 0;
    std::atomic<bool> hot_lap_active = false;
    std::jthread thread, watchdog;
};

}
