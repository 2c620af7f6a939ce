#include "overlays/windows.h"

#include "base/log.h"
#include "shell/shell.h"

namespace overlays {

void rehome_overlay_windows(shell::Shell& windows, const settings::OverlaysConfig& overlays,
                            std::span<const MonitorInfo> monitors) {
    constexpr std::string_view prefix = "overlay-";
    for (shell::Window* window : windows.windows()) {
        const std::string_view label = window->label();
        if (!label.starts_with(prefix)) continue;
        if (const auto* overlay = overlays.find(label.substr(prefix.size())))
            window->move_to(window_position(monitors, *overlay, window->size()));
        else
            log_info("[MONITOR_POLL] Failed to re-home '{}': it has no settings", label);
    }
}

}
