#pragma once
#include "overlays/monitors.h"
#include "settings/settings_store.h"
#include "shell/page_event.h"

#include <functional>
#include <thread>

namespace overlays {

inline constexpr shell::PageEvent<> monitor_set_changed{"monitor-set-changed"};

// Puts the stored places of the overlays right shortly after the start, and again whenever a screen comes or
// goes.
class MonitorWatch {
public:
    // `list` may wait for the windows' thread.
    MonitorWatch(std::function<std::vector<shell::Monitor>()> list, settings::SettingsStore& settings,
                 shell::Emit emit)
        : list_(std::move(list)), settings_(settings), emit_(std::move(emit)) {}

    void look_at_start();
    void look();

private:
    void refresh();
    int put_overlays_right(std::string_view tag, std::string_view what);

    std::function<std::vector<shell::Monitor>()> list_;
    settings::SettingsStore& settings_;
    shell::Emit emit_;
    std::vector<MonitorInfo> monitors_;
    std::string last_set_;
};

[[nodiscard]] std::jthread start_monitor_watch(MonitorWatch watch);

}
