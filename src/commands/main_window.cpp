/*
 * Shows the main window at its saved position and stores a few interface settings. The window can
 * be shown in two ways, by the page's command or by a timer for when that command does not come.
 * Both end in the same function, which leaves a visible window alone, so their order does not
 * matter. The remaining commands write theme, transparency or a window position to the settings
 * and return the result of that change.
 */
#include "commands/main_window.h"

#include "base/log.h"
#include "commands/all.h"
#include "settings/settings_store.h"
#include "shell/shell.h"

namespace commands {
namespace {

struct Theme {
    std::string theme;
};
constexpr auto description(Of<Theme>) { return record("Theme", field<&Theme::theme>()); }

struct Transparency {
    bool enabled = false;
};
constexpr auto description(Of<Transparency>) {
    return record("Transparency", field<&Transparency::enabled>());
}

struct WindowCorner {
    double x = 0;
    double y = 0;
};
constexpr auto description(Of<WindowCorner>) {
    return record("WindowCorner", field<&WindowCorner::x>(), field<&WindowCorner::y>());
}

// Nothing happens to a window that is there already.
void show_main_window(shell::Shell& windows, const settings::SettingsStore& settings) {
    // find may give no window at all, for instance before it is created or after it is gone; that
    // is not treated as an error.
    shell::Window* window = windows.find("main");
    if (!window || window->visible()) return;
    const auto config = settings.get();
    // The position counts only as a pair: if one coordinate is missing, the window stays where it
    // was created.
    if (config->ui.main_window_x && config->ui.main_window_y) {
        const shell::Point corner{*config->ui.main_window_x, *config->ui.main_window_y};
        // A saved corner can lie on a screen that is no longer connected. Moving there would show
        // the window out of reach, so such a corner is skipped.
        if (shell::is_in_sight(corner)) window->move_to(corner);
    }
    // Comes after the move, so that the window does not appear in one place and then jump to
    // another.
    window->show();
}

}

void show_main_window_anyway(shell::Shell& windows, const settings::SettingsStore& settings,
                             std::chrono::seconds after) {
    // The lambda holds references, so the shell and the settings must still exist when the timer
    // fires. The delay is copied, because the parameter is gone by then.
    windows.post_later(after, [&windows, &settings, after] {
        // show_main_window makes the same check, but making it here first keeps the log line for
        // the cases in which the timer really has to step in.
        const shell::Window* window = windows.find("main");
        if (!window || window->visible()) return;
        log_info("[STARTUP] Failsafe: showing window after {}s timeout", after.count());
        show_main_window(windows, settings);
    });
}

void add_main_window(Commands& commands) {
    // Runs In::window because it handles a window; the commands below touch just the settings.
    commands.add(In::window, "show_main_window", show_main_window);
    commands.add<Theme>(In::settings, "set_theme", [](const Theme& given, settings::SettingsStore& store) {
        // The theme's name is stored as given, without a check against known themes.
        return store.change([&](settings::Config& config) { config.ui.theme = given.theme; });
    });
    commands.add<Transparency>(In::settings, "set_transparent_overlays",
                               [](const Transparency& given, settings::SettingsStore& store) {
                                   return store.change([&](settings::Config& config) {
                                       config.ui.transparent_overlays = given.enabled;
                                   });
                               });
    commands.add<WindowCorner>(In::settings, "save_main_window_position",
                               [](const WindowCorner& given, settings::SettingsStore& store) {
                                   // Both coordinates are set in one change, so no reader finds a
                                   // new x beside an old y. This stores the corner and does not
                                   // move the window.
                                   return store.change([&](settings::Config& config) {
                                       config.ui.main_window_x = given.x;
                                       config.ui.main_window_y = given.y;
                                   });
                               });
    commands.add<WindowCorner>(In::settings, "save_layout_editor_position",
                               [](const WindowCorner& given, settings::SettingsStore& store) {
                                   return store.change([&](settings::Config& config) {
                                       config.ui.layout_editor_x = given.x;
                                       config.ui.layout_editor_y = given.y;
                                   });
                               });
}

}
