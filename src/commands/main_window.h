#pragma once
#include <chrono>

namespace shell {
class Shell;
}

namespace settings {
class SettingsStore;
}

namespace commands {

// The main window is created hidden, so that nobody sees it empty: its page shows it once it stands. Nothing
// happens to a window that is there already.
void show_main_window(shell::Shell& windows);
// For a page that never asks.
void show_main_window_anyway(shell::Shell& windows, const settings::SettingsStore& settings,
                             std::chrono::seconds after);

}
