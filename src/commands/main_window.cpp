#include "commands/main_window.h"

#include "base/log.h"
#include "commands/all.h"
#include "settings/settings_store.h"
#include "shell/shell.h"

namespace commands {
namespace {

// Nothing happens to a window that is there already.
void show_main_window(shell::Shell& windows, const settings::SettingsStore& settings) {
    shell::Window* window = windows.find("main");
    if (!window || window->visible()) return;
    const auto config = settings.get();
    if (config->ui.main_window_x && config->ui.main_window_y) {
        const shell::Point corner{*config->ui.main_window_x, *config->ui.main_window_y};
        if (shell::monitor_at(corner)) window->move_to(corner);
    }
    window->show();
}

}

void show_main_window_anyway(shell::Shell& windows, const settings::SettingsStore& settings,
                             std::chrono::seconds after) {
    windows.post_later(after, [&windows, &settings, after] {
        const shell::Window* window = windows.find("main");
        if (!window || window->visible()) return;
        log_info("[STARTUP] Failsafe: showing window after {}s timeout", after.count());
        show_main_window(windows, settings);
    });
}

void add_main_window(Commands& commands) { commands.add(In::window, "show_main_window", show_main_window); }

}
