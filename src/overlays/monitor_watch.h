#pragma once
#include "base/page_event.h"
#include "overlays/monitors.h"
#include "settings/settings_store.h"

#include <functional>
#include <thread>

namespace shell {
class Shell;
}

namespace overlays {

inline constexpr PageEvent<> monitor_set_changed{"monitor-set-changed"};

struct MonitorWatchParts {
    std::function<std::vector<shell::Monitor>()> list;                     // may wait for the windows' thread
    std::function<void(const std::vector<MonitorInfo>& monitors)> rehome;  // the open overlay windows
    settings::SettingsStore& settings;
    Emit emit;
};

// Puts the stored places of the overlays right shortly after the start, and again whenever a screen comes or
// goes.
class MonitorWatch {
public:
    explicit MonitorWatch(MonitorWatchParts parts) : parts_(std::move(parts)) {}

    void begin();
    void look_at_start();
    void look();

private:
    void refresh();
    int put_overlays_right(std::string_view tag, std::string_view what);

    MonitorWatchParts parts_;
    std::vector<MonitorInfo> monitors_;
    std::string last_set_;
};

[[nodiscard]] std::jthread start_monitor_watch(shell::Shell& windows, settings::SettingsStore& settings,
                                               std::function<void()> rehome_windows);

}
