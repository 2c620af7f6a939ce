/*
 * Brings the real overlay windows in line with what wanted_windows asks for. Events from outside
 * only set flags and call refresh, which posts one pass to the shell; pass reads flags, settings
 * and screens together, then opens, moves, hides or closes windows. arranged_ holds what was last
 * asked of each window and is the base for the next comparison. Settings are written through the
 * pool, and their changes come back through settings_changed. Nothing is refreshed before start,
 * and the manager must outlive the posted work and pool jobs, which hold a bare pointer to it.
 */
#include "overlays/window_manager.h"

#include "base/log.h"
#include "overlays/events.h"
#include "settings/exchange.h"
#include "settings/overlay_layouts.h"
#include "shell/shell.h"

#include <algorithm>

namespace overlays {
namespace {

constexpr std::string_view layout_editor = "layout-editor";

std::vector<std::string> open_labels(const settings::Config& config, names::Edition edition) {
    std::vector<std::string> labels;
    for (const Overlay* overlay : open_overlays(config, edition)) labels.push_back(overlay->label());
    return labels;
}

}

// told_ starts with the present settings, so that the first change has something to be compared
// with.
WindowManager::WindowManager(shell::Shell& shell, settings::SettingsStore& settings, BlockingPool& pool,
                             names::Edition edition)
    : shell_(shell),
      settings_(settings),
      pool_(pool),
      edition_(edition),
      emit_(shell.emitter()),
      told_(settings.get()),
      subscription_(
          settings.subscribe([this](const settings::SettingsChange& change) { settings_changed(change); })) {}

// To be called once: the watchdog posts itself again after each round, and a second call would
// start a second chain.
void WindowManager::start() {
    started_ = true;
    pass();
    overlay_heartbeat_watchdog();
}

// However many changes arrive before the pass runs, only one is posted.
void WindowManager::refresh() {
    if (started_ && !pass_is_posted_.exchange(true)) shell_.post([this] { pass(); });
}

// The flag is set before the refresh, so that the pass it posts finds it.
void WindowManager::rehome_overlay_windows() {
    rehome_ = true;
    refresh();
}

void WindowManager::settings_changed(const settings::SettingsChange& change) {
    const auto now = settings_.get(), before = std::exchange(told_, now);
    // The game matters because it decides which overlays are offered.
    if (!change.has("ui") && now->audio.voice_language == before->audio.voice_language
        && now->telemetry.selected_game == before->telemetry.selected_game)
        return;
    const bool positioning = now->ui.always_display_overlays;
    // Without this the editor would open by itself the next time positioning is switched on.
    if (!positioning) editor_wanted_ = false;
    if (positioning != before->ui.always_display_overlays)
        always_display_overlays_changed.emit(emit_, positioning);
    tell_pages();
    refresh();
}

void WindowManager::hide_overlays_on_disconnect() {
    game_is_there_ = false;
    refresh();
}

void WindowManager::restore_overlays_on_reconnect() {
    game_is_there_ = true;
    // Coming back also undoes the hotkey, and the refresh happens in there. After a pause the
    // hotkey keeps its effect.
    hide_by_hotkey(false);
}

void WindowManager::restore_overlays_after_pause() {
    game_is_there_ = true;
    refresh();
}

void WindowManager::hide_by_hotkey(bool hidden) {
    const bool has_changed = hidden_by_hotkey_.exchange(hidden) != hidden;
    // Refreshes even if the hotkey state is the same: callers have changed other flags just before
    // and rely on it.
    refresh();
    if (has_changed) tell_pages();
}

void WindowManager::tell_pages() const {
    settings::overlay_settings_update.emit(emit_, settings_.get()->ui.overlays);
}

// Counts as if neither the hotkey nor the key were in use, on the screens that the last pass
// found.
std::size_t WindowManager::windows_to_show() const {
    const auto wanted =
        wanted_windows(*settings_.get(), edition_, *monitors(), {.game_is_there = game_is_there_});
    return static_cast<std::size_t>(std::ranges::count(wanted, true, &WantedWindow::visible));
}

void WindowManager::set_ctrl_positioning(bool held) {
    // A key that is reported as held again and again causes one refresh and one event.
    if (key_held_.exchange(held) == held) return;
    refresh();
    overlay_ctrl_positioning.emit(emit_, held);
    if (held)
        log_info("[OVERLAY] Ctrl held - overlays unlocked for dragging");
    else
        log_info("[OVERLAY] Ctrl released - overlays locked");
}

void WindowManager::emit_layout_ready(bool ready) {
    if (layout_ready_.exchange(ready) == ready) return;
    log_info("[OVERLAY] Layout ready: {}", ready);
    overlay_layout_ready.emit(emit_, ready);
}

// This alone opens nothing: arrange_layout_editor also wants always_display_overlays to be on.
void WindowManager::want_layout_editor() {
    editor_wanted_ = true;
    hide_by_hotkey(false);
}

// The index is the distance from the start of the catalogue, so the overlay must be the
// catalogue's own element and not a copy.
std::atomic<bool>& WindowManager::is_drawn(const Overlay& overlay) {
    return drawn_[static_cast<std::size_t>(&overlay - catalogue().data())];
}

void WindowManager::page_draws(const Overlay& overlay, bool anything) {
    if (is_drawn(overlay).exchange(anything) != anything) refresh();
}

void WindowManager::pass() {
    // Cleared before anything is read: a change that arrives during the pass then posts another
    // one instead of being lost.
    pass_is_posted_ = false;
    const bool rehome = rehome_.exchange(false);
    const auto config = settings_.get();
    // The screens must be set before wanted_windows, which places the overlays on them.
    monitors_.set(known_monitors(shell::monitors(), config->ui.known_screens));
    const Showing showing{game_is_there_, hidden_by_hotkey_, key_held_};
    const auto wanted = wanted_windows(*config, edition_, *monitors(), showing);

    // A window is told about capture only when it is opened, so a change of mode closes them all.
    // With arranged_ emptied, the loop below opens them again in the same pass.
    if (std::exchange(for_capture_, config->ui.vr_capture_mode) != config->ui.vr_capture_mode) {
        for (const auto& [overlay, arranged] : std::exchange(arranged_, {}))
            shell_.close_now(overlay->label());
        shell_.close_now(layout_editor);
    }

    // New ones first: they join the process of those that go.
    std::vector<const Overlay*> visible;
    for (const WantedWindow& window : wanted) {
        arrange(window, rehome);
        if (window.visible) visible.push_back(window.overlay);
    }
    const std::string layout = settings::active_layout_key(*config);
    const bool has_switched = std::exchange(layout_, layout) != layout;
    // Closes what is no longer wanted at all, such as an overlay that was switched off. One that
    // is merely invisible is still in the list and keeps its window.
    std::erase_if(arranged_, [&](const auto& entry) {
        if (std::ranges::count(wanted, entry.first, &WantedWindow::overlay) > 0) return false;
        if (has_switched) log_info("[OVERLAY] Layout switch: closing {}", entry.first->label());
        shell_.close_now(entry.first->label());
        return true;
    });
    // The exchange stands first so that it runs in every pass; otherwise the game's leaving would
    // not be noted and its return not noticed.
    if (!std::exchange(game_was_there_, showing.game_is_there) && showing.game_is_there) {
        for (const Overlay* overlay : visible)
            log_info("[OVERLAY] Restored on reconnect: {}", overlay->label());
        log_info("[OVERLAY] Restored {} overlay window(s) on reconnect", visible.size());
    }
    // The list is moved away here, so the log lines above have to come before.
    visible_.set(std::move(visible));
    arrange_layout_editor(*config, wanted);
    log_skipped(*config);
    note_open_windows(*config);
}

void WindowManager::arrange(const WantedWindow& wanted, bool rehome) {
    const Overlay& overlay = *wanted.overlay;
    shell::Window* window = shell_.find(overlay.label());
    if (!window) {
        shell::WindowSettings made;
        made.label = overlay.label();
        made.page = fmt::format("/overlay/{}", overlay.key);
        made.title = overlay.title;
        made.kind = shell::WindowSettings::Kind::overlay;
        made.size = wanted.size;
        made.position = wanted.position;
        made.for_capture = settings_.get()->ui.vr_capture_mode;
        made.crashed = [this] { open_anew_soon(); };
        window = &shell_.open(std::move(made));
        page_answered(overlay.label());
        log_info("[OVERLAY] Opened {}", overlay.label());
    }
    // Only what has changed: a window that is being dragged stays in the driver's hand.
    WantedWindow& before = arranged_.try_emplace(&overlay, wanted).first->second;
    if (before.size != wanted.size) window->resize(wanted.size);
    // A rehome moves it even if the wanted position is the old one, because the window itself may
    // lie elsewhere.
    if (before.position != wanted.position || rehome) window->move_to(wanted.position);
    before = wanted;
    window->set_opacity(wanted.opacity);
    window->let_clicks_through(wanted.clicks_go_through);
    // An overlay with nothing to draw is blanked only while clicks go through; unlocked, it has to
    // be seen to be dragged.
    window->show_nothing(wanted.clicks_go_through && !is_drawn(overlay));
    wanted.visible ? window->show() : window->hide();
}

// All overlays live in one process. Loaded again where they are, each would get one of its own.
void WindowManager::open_anew_soon() {
    // When the shared process ends, several windows may report it; the first one sets the timer
    // for all.
    if (std::exchange(will_open_anew_, true)) return;
    shell_.post_later(std::chrono::seconds(1), [this] {
        // Reset before the windows are opened, so that a crash of the new ones is dealt with too.
        will_open_anew_ = false;
        for (const auto& [overlay, arranged] : std::exchange(arranged_, {}))
            shell_.close_now(overlay->label());
        pass();
    });
}

void WindowManager::arrange_layout_editor(const settings::Config& config,
                                          std::span<const WantedWindow> overlays) {
    shell::Window* editor = shell_.find(layout_editor);
    const bool wanted = editor_wanted_ && config.ui.always_display_overlays;
    if (editor && !wanted) {
        // The position is read now and copied into the job, since the window is closed before the
        // job needs it.
        pool_.run("layout-editor", [this, at = editor->position()] {
            return settings_.change([&](settings::Config& changed) {
                changed.ui.layout_editor_x = at.x;
                changed.ui.layout_editor_y = at.y;
            });
        });
        shell_.close_now(layout_editor);
    }
    // An editor that is already open stays where it is.
    if (editor || !wanted) return;
    shell::WindowSettings made;
    made.label = layout_editor;
    made.page = "/layout-editor";
    made.title = "Corvex Lumora";
    made.size = {420, 720};
    made.for_capture = config.ui.vr_capture_mode;
    // The stored place counts only if both coordinates are there and still in sight, as its screen
    // may be gone. Otherwise it goes beside the overlays, and without room there the position is
    // left unset.
    if (const auto x = config.ui.layout_editor_x, y = config.ui.layout_editor_y;
        x && y && shell::is_in_sight({*x, *y}))
        made.position = {*x, *y};
    else
        made.position = place_beside(overlays, made.size, *monitors());
    // Closing the editor ends positioning; settings_changed then clears editor_wanted_.
    made.closing = [this] {
        pool_.run("layout-editor", [this] {
            return settings_.change(
                [](settings::Config& changed) { changed.ui.always_display_overlays = false; });
        });
    };
    shell_.open(std::move(made)).show();
}

void WindowManager::log_skipped(const settings::Config& config) {
    std::set<const Overlay*> skipped;
    for (const Overlay& overlay : catalogue()) {
        if (!config.ui.overlays.find(overlay.key)->enabled || is_offered(overlay, config)) continue;
        skipped.insert(&overlay);
        // Logged once, until the overlay is offered or switched off in between. Going from one
        // game that cannot fill it to another does not repeat the line.
        if (!skipped_.contains(&overlay))
            log_info("[OVERLAY] Skipping {}: {} cannot fill it", overlay.key, config.telemetry.selected_game);
    }
    skipped_ = std::move(skipped);
}

// Earlier versions, to which a driver may go back, open these again.
void WindowManager::note_open_windows(const settings::Config& config) {
    // This ends a circle: the write below changes the settings, which leads to another pass and
    // back here.
    if (config.ui.open_overlay_windows == open_labels(config, edition_)) return;
    pool_.run("open-overlays", [this] {
        return settings_.change([&](settings::Config& changed) {
            // The labels are worked out from the settings being changed, which may be newer than
            // those of the pass.
            changed.ui.open_overlay_windows = open_labels(changed, edition_);
        });
    });
}

void WindowManager::overlay_heartbeat_watchdog() {
    for (const auto& [overlay, arranged] : arranged_) {
        const std::string label = overlay->label();
        shell::Window* window = shell_.find(label);
        // Has to come before has_hung, or a page that loads slowly would be restarted over and
        // over.
        if (window && window->is_loading()) page_answered(label);  // for as long as a busy machine takes
        // Three questions may stay open. With rounds at 0, 5 and 10 seconds unanswered, the one at
        // 15 finds the page hung.
        if (window && pages_.lock()->has_hung(label)) {
            log_warning("[OVERLAY] The page of {} does not answer", label);
            window->restart_page();
        }
        shell_.emit({overlay_heartbeat_request.name}, "null", label);
    }
    // Posted only at the end, so rounds never overlap.
    shell_.post_later(std::chrono::seconds(5), [this] { overlay_heartbeat_watchdog(); });
}

}
