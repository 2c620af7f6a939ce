#pragma once
#include <chrono>

namespace shell {
class Shell;
}

namespace settings {
class SettingsStore;
}

namespace commands {

// The main window is created hidden, so that nobody sees it empty: its page shows it once it stands. This is
// for a page that never does.
void show_main_window_anyway(shell::Shell& windows, const settings::SettingsStore& settings,
                             std::chrono::seconds after);

}
