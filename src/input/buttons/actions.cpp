#include "input/buttons/actions.h"

#include "base/log.h"
#include "coaching/coaching_warning.h"

namespace input {
namespace {

using settings::Config;

void show_toast(const Actions& to, std::string_view key) {
    coaching::coaching_warning.emit(to.pages, {.message_key = fmt::format("toast.{}", key)});
}

// The pages and the loop learn of it as of any other change of the settings.
template <class Switch>
void toggle(const Actions& to, Action action, std::string_view toast, Switch setting) {
    bool on = false;
    const auto saved = to.settings.change([&](Config& config) { on = setting(config) = !setting(config); });
    if (!saved) log_info("[ACTION] {} save failed: {}", name_of(action), saved.error().text);
    show_toast(to, fmt::format("{}_{}", toast, on ? "enabled" : "disabled"));
    log_info("[ACTION] {} -> {}", name_of(action), on);
}

void on_toggle_coaching(const Actions& to) {
    toggle(to, Action::toggle_coaching, "coaching",
           [](Config& config) -> bool& { return config.coaching.enabled; });
}

void on_toggle_race_engineer(const Actions& to) {
    if (!to.settings.get()->coaching.levels.contains("6"))
        return log_info("[ACTION] ToggleRaceEngineer: level 6 config not present, ignored");
    toggle(to, Action::toggle_race_engineer, "race_engineer",
           [](Config& config) -> bool& { return config.coaching.levels["6"].enabled; });
}

void on_request_race_update(const Actions& to) {
    to.request_race_update();
    race_update_requested.emit(to.pages);
    log_info("[ACTION] RequestRaceUpdate fired");
}

void on_toggle_overlays(const Actions& to) {
    if (!to.overlays.ready()) return log_info("[ACTION] ToggleOverlays: app handle not ready, ignored");
    const bool hide = !to.overlays.hidden();
    log_info("[ACTION] ToggleOverlays -> {} ({} window(s))", hide ? "hidden" : "shown",
             to.overlays.hide(hide));
    show_toast(to, hide ? "overlays_hidden" : "overlays_shown");
}

void on_toggle_positioning_mode(const Actions& to) {
    if (!to.overlays.ready())
        return log_info("[ACTION] TogglePositioningMode: app handle not ready, ignored");
    const bool on = !to.settings.get()->ui.always_display_overlays;
    if (const auto set = to.overlays.set_positioning(on); !set)
        return log_info("[ACTION] TogglePositioningMode failed: {}", set.error().text);
    log_info("[ACTION] TogglePositioningMode -> {}", on);
}

void on_overlay_hotkey(const Actions& to, const std::string& name) {
    const auto config = to.settings.get();
    const settings::OverlayConfig* overlay = config->ui.overlays.find(name);
    if (!overlay) return log_info("[OVERLAY-HOTKEY] Unknown overlay '{}', binding stale?", name);
    const bool enabled = !overlay->enabled || to.overlays.hidden();  // what nobody sees he wants to see
    if (const auto saved = to.overlays.set_enabled(name, enabled); !saved)
        log_info("[OVERLAY-HOTKEY] Save failed for '{}': {}", name, saved.error().text);
    overlay_hotkey_fired.emit(to.pages, {name, enabled});
    log_info("[OVERLAY-HOTKEY] '{}' -> enabled={}", name, enabled);
}

}

void Actions::carry_out(const Fired& fired) const {
    if (const auto* hotkey = std::get_if<HotkeyPressed>(&fired))
        return on_overlay_hotkey(*this, hotkey->overlay_name);
    const auto [action, held] = std::get<ActionChanged>(fired);
    if (!held && action != Action::position_overlays) return;
    switch (action) {
        case Action::push_to_talk: return;
        case Action::toggle_coaching: return on_toggle_coaching(*this);
        case Action::toggle_race_engineer: return on_toggle_race_engineer(*this);
        case Action::request_race_update: return on_request_race_update(*this);
        case Action::toggle_overlays: return on_toggle_overlays(*this);
        case Action::position_overlays: return overlays.unlock(held);
        case Action::toggle_positioning_mode: return on_toggle_positioning_mode(*this);
    }
}

}
