/*
 * Turns what the driver, the keys and the loop ask of the overlays into changes of the stored
 * settings, and reads those settings back for an overlay's page and for the layout editor. A
 * change to one overlay goes through edit, which finds it by name and alters the config inside the
 * store's change call. A change of layout goes through a key made of the game and perhaps a
 * session. The flag has_own_choice_ links the two ways of switching: choose sets it, a newly begun
 * session clears it, and while it is set show_live_layout leaves the driver's layout alone.
 */
#include "overlays/layouts.h"

#include "base/log.h"
#include "settings/overlay_layouts.h"

#include <algorithm>

namespace overlays {
namespace {

using settings::Config;

Result<std::string> layout_key(std::string_view game, const Layouts::Session& session) {
    if (!names::game_id_from_str(game)) return fail("Unknown game: {}", game);
    // Without a session the bare name of the game is the key, which stands for all its sessions.
    if (!session) return std::string(game);
    if (session != "practice" && session != "qualifying" && session != "race")
        return fail("Unknown session type: {}", *session);
    // Game "x" with "race" gives "x:race". The colon matters to editor_state, which cuts the key
    // there to get the game back.
    return fmt::format("{}:{}", game, *session);
}

// The key must be present in the config, since the result of the search is used unchecked. The
// reference points into that config and lasts no longer than it does.
settings::OverlayConfig& stored(const Overlay& overlay, Config& config) {
    return *config.ui.overlays.find(overlay.key);
}

}

OverlayLook Layouts::look(std::string_view window) const {
    const auto config = settings_.get();
    const settings::UIConfig& ui = config->ui;
    OverlayLook look{.theme = ui.theme,
                     .language = config->audio.voice_language,
                     .units = ui.units,
                     .transparent_overlays = ui.transparent_overlays,
                     .marquee = ui.broadcast_marquee,
                     .overlay = {},
                     .layout_ready = windows_.layout_ready(),
                     .positioning = ui.always_display_overlays || windows_.key_held()};
    // A window that belongs to no overlay still gets the theme, language and units; only its
    // overlay stays empty.
    if (const Overlay* overlay = overlay_in_window(window)) {
        look.overlay = *ui.overlays.find(overlay->key);
        // The stored byte can hold up to 255, so 180 is shown as 100. Only the copy is capped, and
        // the settings keep their value.
        look.overlay->opacity = std::min<std::uint8_t>(look.overlay->opacity, 100);
    }
    return look;
}

LayoutEditorState Layouts::editor_state() const {
    // A copy, so that what store_active_layout changes is seen in this answer and does not reach
    // the store.
    Config config = *settings_.get();
    settings::store_active_layout(config);
    LayoutEditorState state{config.telemetry.selected_game,
                            settings::active_layout_key(config),
                            {},
                            {},
                            config.ui.always_display_overlays,
                            windows_.hidden_by_hotkey(),
                            config.ui.overlays,
                            {}};
    for (const auto& [key, layout] : config.ui.overlays_per_game) state.stored_layouts.push_back(key);
    if (const std::string live = live_layout(config); has_own_choice_ && live != state.active_layout)
        state.live_layout = live;
    // With "x:race" this yields "x". A key without a colon is taken whole, because substr accepts
    // npos as a length. If the game is unknown, the overlays are filtered by edition alone.
    const auto game = names::game_id_from_str(state.active_layout.substr(0, state.active_layout.find(':')));
    for (const Overlay& overlay : catalogue())
        if (overlay.edition == edition_ && (!game || overlay.is_offered_by(*game)))
            state.available.emplace_back(overlay.key);
    return state;
}

Result<> Layouts::edit(std::string_view name, const std::function<void(const Overlay&, Config&)>& change) {
    const Overlay* overlay = find_overlay(name);
    if (!overlay) return fail("Unknown overlay: {}", name);
    return settings_.change([&](Config& config) { change(*overlay, config); });
}

Result<> Layouts::set_enabled(std::string_view name, bool enabled) {
    if (enabled) windows_.hide_by_hotkey(false);  // a press by accident is long forgotten
    return edit(name, [&](const Overlay& overlay, Config& config) {
        // A free place is sought only when the overlay goes from off to on, so enabling one that
        // is already shown does not move it. The test needs the old flag and must come before the
        // assignment below.
        if (enabled && !stored(overlay, config).enabled)
            give_free_place(overlay, config.ui.overlays, *windows_.monitors());
        stored(overlay, config).enabled = enabled;
    });
}

Result<> Layouts::set_position(std::string_view name, shell::Point at) {
    const auto saved = edit(name, [&](const Overlay& overlay, Config& config) {
        drop_overlay(overlay, stored(overlay, config), at, *windows_.monitors());
    });
    windows_.rehome_overlay_windows();  // also when it has snapped back to where it was stored
    // Returned only here, so that the windows are put back in place even when saving has failed.
    return saved;
}

Result<> Layouts::set_opacity(std::string_view name, double percent) {
    return edit(name, [&](const Overlay& overlay, Config& config) {
        // Clamped before the cast, as a number outside the byte's range must not be converted: 250
        // becomes 100, and 62.9 becomes 62.
        stored(overlay, config).opacity = static_cast<std::uint8_t>(std::clamp(percent, 0.0, 100.0));
    });
}

Result<double> Layouts::set_scale(std::string_view name, double scale) {
    // A wish for 3 is stored and answered as 2, so that the caller can show the scale that holds.
    scale = std::clamp(scale, 0.5, 2.0);
    TRY(edit(name, [&](const Overlay& overlay, Config& config) { stored(overlay, config).scale = scale; }));
    return scale;
}

Result<> Layouts::set_hotkey(std::string_view name, std::optional<settings::PttButtonBinding> button) {
    return edit(name, [&](const Overlay& overlay, Config& config) {
        // Compares the overlays found and not the spelling of their names. Removing before adding
        // leaves one button at most for an overlay, and no button at all just removes the old one.
        std::erase_if(config.ui.overlay_hotkeys, [&](const settings::OverlayHotkey& hotkey) {
            return find_overlay(hotkey.overlay_name) == &overlay;
        });
        if (button) config.ui.overlay_hotkeys.push_back({std::string(overlay.key), *button});
    });
}

Result<> Layouts::switch_overlay_layout_and_apply(const std::string& key) {
    if (key == settings::active_layout_key(*settings_.get())) return {};
    const auto saved =
        settings_.change([&](Config& config) { settings::switch_overlay_layout(config, key); });
    if (!saved)
        log_warning("[OVERLAY] Failed to save layout switch to {}, applying it anyway: {}", key,
                    saved.error().text);
    log_info("[OVERLAY] Layout switched to {}", key);
    return saved;
}

Result<> Layouts::choose(std::string_view game, const Session& session) {
    const std::string key = TRY(layout_key(game, session));
    // Set only after the key has proved valid, and before the switch, which returns early if that
    // layout is already active. Choosing the active layout thus still counts as a choice.
    has_own_choice_ = true;
    return switch_overlay_layout_and_apply(key);
}

Result<> Layouts::clear(std::string_view game, const Session& session) {
    const std::string key = TRY(layout_key(game, session));
    return settings_.change([&](Config& config) { settings::delete_overlay_layout(config, key); });
}

Result<> Layouts::apply_always_display_overlays(bool on) {
    const auto saved = settings_.change([&](Config& config) { config.ui.always_display_overlays = on; });
    log_info("[CONFIG] Always display overlays set to: {}", on);
    if (on) windows_.want_layout_editor();
    return saved;
}

void Layouts::note_live_session(Session session) {
    // Compared before the new session replaces the old one below. Reporting the same session again
    // keeps the driver's choice.
    const bool has_begun = *live_session_.get() != session;
    live_session_.set(std::move(session));
    // The exchange clears the flag and tells whether it was set, so the pages hear of it only when
    // a choice has really ended.
    if (has_begun && has_own_choice_.exchange(false)) windows_.tell_pages();
}

std::string Layouts::live_layout(const Config& config) const {
    const auto session = live_session_.get();
    return settings::layout_key_for(config, config.telemetry.selected_game, *session);
}

void Layouts::show_live_layout() {
    if (!windows_.layout_ready()) has_own_choice_ = false;  // the game has just been connected
    const auto config = settings_.get();
    const std::string key = live_layout(*config);
    if (!config->ui.always_display_overlays && !has_own_choice_)
        if (const auto switched = switch_overlay_layout_and_apply(key); !switched)
            log_info("[OVERLAY] Failed to switch layout to {}: {}", key, switched.error().text);
    // Reached also when the switch was skipped or has failed, so the pages are not kept waiting
    // for it.
    windows_.emit_layout_ready(true);
}

}
