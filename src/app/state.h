#pragma once
#include "app/app_folders.h"
#include "app/logging.h"
#include "app/progress.h"
#include "base/clock.h"
#include "base/notices.h"
#include "base/threads.h"
#include "commands/modules.h"
#include "loop/loop_thread.h"
#include "names/edition.h"
#include "shell/shell.h"

#include <functional>
#include <memory>
#include <vector>

namespace app {

// What every subsystem stands on, where it plugs in, and the list of those that have been started. Only
// src/app sees it: each module is handed just what it needs, by reference. It lives until the process ends.
struct AppState {
    const names::Edition edition;
    const AppFolders folders;
    const LogFiles logs;
    const Progress progress;
    SystemClock system_clock;
    const Clock& clock = system_clock;
    shell::Shell windows;
    const Emit emit = windows.emitter();
    Notices notices{emit};
    BlockingPool pool{};  // for what waits: a game that connects, a line that is spoken

    // A subsystem's constructor fills these in.
    commands::Modules modules{edition, folders, clock, windows,
                              emit,    notices, pool};  // for the commands' bodies
    loop::Steps steps;
    loop::OverlayWindows overlay_windows;
    std::function<std::jthread(std::unique_ptr<loop::TelemetryLoop>)> run_loop = loop::start_telemetry_loop;
    std::vector<std::function<void()>>
        with_windows;  // run in order on the window thread, once it has the main one
    std::vector<std::function<void()>> before_exit;  // quick work; also before a restart, which may fail
    std::vector<std::function<void()>> after_failed_restart;

    std::vector<std::shared_ptr<void>> subsystems;

    template <class Subsystem, class... Needs>
    Subsystem& start(Needs&&... needs) {
        const auto started = std::make_shared<Subsystem>(std::forward<Needs>(needs)...);
        subsystems.push_back(started);
        return *started;
    }
};

}
