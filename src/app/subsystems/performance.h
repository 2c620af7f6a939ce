#pragma once
#include "app/state.h"
#include "performance/analyst.h"
#include "performance/lmu_plugin.h"

namespace lan_servers {
class AccInstallation;
}

namespace app {

// What the machine is made of. It is found out once the windows stand, unless somebody asks before.
struct Hardware {
    explicit Hardware(AppState& state);

    performance::HardwareCache cache;
};

// The simulators' graphics and the advice on them, and the plug-in of Le Mans Ultimate.
struct Performance {
    Performance(AppState& state, performance::HardwareCache& hardware,
                Guarded<telemetry::PacketMonitor>& monitor, const lan_servers::AccInstallation& acc,
                const Texts& texts);

    const performance::Analyst analyst;
    performance::LmuPlugin lmu_plugin;
};

}
