#pragma once
#include "overlays/monitors.h"

namespace shell {
class Shell;
}

namespace overlays {

// The open overlay windows go where the settings want them, on the screens that there are now. For the thread
// that owns the windows.
void rehome_overlay_windows(shell::Shell& windows, const settings::OverlaysConfig& overlays,
                            std::span<const MonitorInfo> monitors);

}
