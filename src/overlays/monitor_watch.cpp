/*
 * Watches on a thread of its own which screens are connected, and corrects the stored overlay
 * places when that set changes. The thread lists the screens once, makes the first correction
 * three seconds later, and from then on compares a signature of the set every five seconds.
 * Corrections are worked out on a snapshot of the settings and then merged into the current ones,
 * since the driver may change an overlay in between.
 */
#include "overlays/monitor_watch.h"

#include "base/log.h"
#include "base/record/json.h"
#include "base/threads.h"
#include "settings/exchange.h"
#include "shell/shell.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <future>

namespace overlays {

using namespace std::chrono_literals;

namespace {

std::vector<std::string> fingerprints(const std::vector<MonitorInfo>& monitors) {
    std::vector<std::string> all(monitors.size());
    std::ranges::transform(monitors, all.begin(), &MonitorInfo::fingerprint);
    return all;
}

// The same for the same screens, in whatever order they are listed.
std::string signature(const std::vector<MonitorInfo>& monitors) {
    std::vector<std::string> all = fingerprints(monitors);
    std::ranges::sort(all);
    return fmt::format("{}", fmt::join(all, "|"));
}

}

void MonitorWatch::refresh() {
    const std::vector<MonitorInfo> before =
        std::exchange(monitors_, known_monitors(parts_.list(), parts_.settings.get()->ui.known_screens));
    // Compares in the listed order, so a mere reordering is logged here, while look, which
    // compares sorted signatures, ignores it.
    if (fingerprints(before) != fingerprints(monitors_))
        log_info("[MONITOR] Refreshed: {} -> {} monitor(s)", before.size(), monitors_.size());
}

int MonitorWatch::put_overlays_right(std::string_view tag, std::string_view what) {
    const auto checked = parts_.settings.get();
    settings::OverlaysConfig right = checked->ui.overlays;
    const int fixes = validate_overlay_positions({monitors_, checked->ui.known_screens, tag}, right);
    const settings::KnownScreens screens = remembered_screens(monitors_, checked->ui);
    // New or forgotten screens are reason enough to write, even when no overlay had to be moved.
    if (fixes == 0 && screens == checked->ui.known_screens) return 0;
    parts_.settings.correct(what, [&](settings::Config& now) {
        now.ui.known_screens = screens;
        for (std::size_t i = 0; i < right.all.size(); ++i) {
            // Whoever changed this overlay since the snapshot wins, and the correction for it is
            // dropped. Both lists are matched by index.
            const bool moved_meanwhile = !same_record(now.ui.overlays.all[i], checked->ui.overlays.all[i]);
            if (!moved_meanwhile) now.ui.overlays.all[i] = right.all[i];
        }
    });
    // Reads the settings afresh, so the pages also get what was changed meanwhile.
    if (fixes > 0) settings::overlay_settings_update.emit(parts_.emit, parts_.settings.get()->ui.overlays);
    return fixes;
}

void MonitorWatch::begin() {
    refresh();
    log_info("[STARTUP] Monitor manager initialized with {} monitor(s)", monitors_.size());
}

void MonitorWatch::look_at_start() {
    refresh();
    // Stored before the early return, so that look has something to compare with even if no screen
    // was found.
    last_set_ = signature(monitors_);
    if (monitors_.empty()) return log_info("[STARTUP] No monitors detected, skipping position validation");
    if (const int fixes = put_overlays_right("STARTUP", "the validated overlay positions"))
        log_info("[STARTUP] Overlay position validation: {} fixes applied", fixes);
    else
        log_info("[STARTUP] Overlay position validation: all positions valid");
}

void MonitorWatch::look() {
    refresh();
    const std::string set = signature(monitors_);
    if (set == last_set_) return;
    log_info("[MONITOR_POLL] Monitor set changed ({} -> {}), re-validating overlays", last_set_, set);
    // Also stored before the return below: when the screens come back, the set differs again and
    // the places are checked.
    last_set_ = set;
    if (monitors_.empty()) return log_info("[MONITOR_POLL] No monitors currently detected");
    // The places must be corrected before the windows are rehomed by them.
    put_overlays_right("MONITOR_POLL", "the revalidated overlay positions");
    monitor_set_changed.emit(parts_.emit);
    parts_.rehome(monitors_);
}

// The thread keeps references to both the shell and the settings, so these must outlive it.
std::jthread start_monitor_watch(shell::Shell& windows, settings::SettingsStore& settings,
                                 std::function<void()> rehome_windows) {
    const auto list = [&windows] {
        // Shared between this function and the posted one, so that the promise lives as long as
        // either needs it. The watching thread waits until the answer is set.
        const auto answer = std::make_shared<std::promise<std::vector<shell::Monitor>>>();
        windows.post([answer] { answer->set_value(shell::monitors()); });
        return answer->get_future().get();
    };
    const auto rehome = [rehome_windows = std::move(rehome_windows)](const std::vector<MonitorInfo>&) {
        rehome_windows();
    };
    MonitorWatch watch({.list = list, .rehome = rehome, .settings = settings, .emit = windows.emitter()});
    return start_thread("monitor-watch", [watch = std::move(watch)](const std::stop_token& stop) mutable {
        watch.begin();
        // A stop during the wait ends the thread before any place is touched.
        if (!sleep_unless_stopped(stop, 3s)) return;
        watch.look_at_start();
        while (sleep_unless_stopped(stop, 5s)) watch.look();
    });
}

}
