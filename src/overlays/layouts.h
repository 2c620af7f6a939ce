#pragma once
#include "overlays/window_manager.h"

// What the driver, the keys and the loop change of the overlays. All of it writes the settings, and so waits
// for the disk; the windows follow by themselves.
namespace overlays {

// All that an overlay's page may know of the settings.
struct OverlayLook {
    std::string theme, language;
    settings::DisplayUnits units = settings::DisplayUnits::metric;
    bool transparent_overlays = true;
    settings::BroadcastMarqueeSettings marquee;
    std::optional<settings::OverlayConfig> overlay;  // of the window that asks
    bool layout_ready = false, positioning = false;
};
constexpr auto description(Of<OverlayLook>) {
    using R = OverlayLook;
    return record("OverlayLook", field<&R::theme>(), field<&R::language>(), field<&R::units>(),
                  field<&R::transparent_overlays>(), field<&R::marquee>(), field<&R::overlay>(),
                  field<&R::layout_ready>(), field<&R::positioning>());
}

struct LayoutEditorState {
    std::string selected_game, active_layout;
    std::vector<std::string> stored_layouts;
    std::optional<std::string> live_layout;  // the session's, while the driver's choice is shown in its place
    bool positioning = false, hidden_by_hotkey = false;
    settings::OverlaysConfig overlays;
    std::vector<std::string> available;  // in this edition, with the layout's game
};
constexpr auto description(Of<LayoutEditorState>) {
    using R = LayoutEditorState;
    return record("LayoutEditorState", field<&R::selected_game>(), field<&R::active_layout>(),
                  field<&R::stored_layouts>(), field<&R::live_layout>(), field<&R::positioning>(),
                  field<&R::hidden_by_hotkey>(), field<&R::overlays>(), field<&R::available>());
}

class Layouts {
public:
    using Session = std::optional<std::string>;  // "practice", "qualifying", "race"; none: all of a game

    Layouts(settings::SettingsStore& settings, WindowManager& windows, names::Edition edition)
        : settings_(settings), windows_(windows), edition_(edition) {}

    [[nodiscard]] OverlayLook look(std::string_view window) const;
    [[nodiscard]] LayoutEditorState editor_state() const;

    Result<> set_enabled(std::string_view name, bool enabled);
    Result<> set_position(std::string_view name, shell::Point at);
    Result<> set_opacity(std::string_view name, double percent);
    Result<double> set_scale(std::string_view name, double scale);  // answers the one that holds
    Result<> set_hotkey(std::string_view name, std::optional<settings::PttButtonBinding> button);

    Result<> choose(std::string_view game, const Session& session);
    Result<> clear(std::string_view game, const Session& session);
    Result<> apply_always_display_overlays(bool on);

    // The session that is being driven. This one never waits.
    void note_live_session(Session session);
    // Shows its layout, unless the driver is arranging another one or has chosen one since that session
    // began, and declares the layout ready.
    void show_live_layout();

private:
    Result<> edit(std::string_view name,
                  const std::function<void(const Overlay&, settings::Config&)>& change);
    Result<> switch_overlay_layout_and_apply(const std::string& key);
    [[nodiscard]] std::string live_layout(const settings::Config& config) const;

    settings::SettingsStore& settings_;
    WindowManager& windows_;
    const names::Edition edition_;
    Snapshot<Session> live_session_;
    std::atomic<bool> has_own_choice_ = false;  // he may prepare his race in the practice
};

}
