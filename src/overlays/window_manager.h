#pragma once
#include "base/guarded.h"
#include "base/page_event.h"
#include "base/threads.h"
#include "overlays/page_watch.h"
#include "overlays/placement.h"
#include "settings/settings_store.h"

#include <atomic>
#include <set>

namespace shell {
class Shell;
}

namespace overlays {

// Makes the overlay windows and the layout editor follow the settings, whoever changes them. Every call only
// notes what is wanted now and may come from any thread; one pass on the windows' thread then makes it so.
// That is why a hide which a restore has overtaken does nothing.
class WindowManager {
public:
    WindowManager(shell::Shell& shell, settings::SettingsStore& settings, BlockingPool& pool,
                  names::Edition edition);

    void start();                   // on the windows' thread, once there is a screen
    void rehome_overlay_windows();  // wherever they have been dragged, and on the screens that there are now

    void hide_overlays_on_disconnect();
    void restore_overlays_on_reconnect();
    void restore_overlays_after_pause();
    void hide_by_hotkey(bool hidden);
    void tell_pages() const;  // to look again at what is shown
    void set_ctrl_positioning(bool held);
    void emit_layout_ready(bool ready);
    // It is open while this holds and positioning mode is on.
    void want_layout_editor();
    // Without a compositor a clear window is black, so one whose page draws nothing is cut away.
    void page_draws(const Overlay& overlay, bool anything);
    void page_answered(const std::string& label) { pages_.lock()->answered(label); }

    [[nodiscard]] bool started() const { return started_; }
    [[nodiscard]] std::size_t windows_to_show() const;  // unless the hotkey hides them
    [[nodiscard]] bool hidden_by_hotkey() const { return hidden_by_hotkey_; }
    [[nodiscard]] bool key_held() const { return key_held_; }
    [[nodiscard]] bool layout_ready() const { return layout_ready_; }
    [[nodiscard]] std::shared_ptr<const std::vector<const Overlay*>> visible() const {
        return visible_.get();
    }
    [[nodiscard]] std::shared_ptr<const std::vector<MonitorInfo>> monitors() const { return monitors_.get(); }

private:
    void settings_changed(const settings::SettingsChange& change);
    void refresh();
    void pass();
    void arrange(const WantedWindow& wanted, bool rehome);
    void open_anew_soon();
    void arrange_layout_editor(const settings::Config& config, std::span<const WantedWindow> overlays);
    void log_skipped(const settings::Config& config);
    void note_open_windows(const settings::Config& config);
    void overlay_heartbeat_watchdog();
    std::atomic<bool>& is_drawn(const Overlay& overlay);

    shell::Shell& shell_;
    settings::SettingsStore& settings_;
    BlockingPool& pool_;
    const names::Edition edition_;
    const Emit emit_;

    std::atomic<bool> started_ = false, pass_is_posted_ = false, rehome_ = false;
    std::atomic<bool> game_is_there_ = false, hidden_by_hotkey_ = false, key_held_ = false;
    std::atomic<bool> layout_ready_ = true, editor_wanted_ = false;
    std::array<std::atomic<bool>, settings::overlay_rows.size()> drawn_{};
    Snapshot<std::vector<const Overlay*>> visible_;
    Snapshot<std::vector<MonitorInfo>> monitors_;
    Guarded<PageWatch> pages_;

    // The windows' thread's own
    std::map<const Overlay*, WantedWindow> arranged_;
    std::set<const Overlay*> skipped_;
    std::string layout_;
    bool game_was_there_ = false, will_open_anew_ = false;
    bool for_capture_ = false;  // how they were made; it cannot be changed later

    std::shared_ptr<const settings::Config> told_;  // to the pages
    std::shared_ptr<void> subscription_;
};

}
