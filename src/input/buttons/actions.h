#pragma once
#include "base/page_event.h"
#include "input/buttons/held_buttons.h"
#include "settings/settings_store.h"

namespace input {

inline constexpr PageEvent<> race_update_requested{"race-update-requested"};

struct OverlayHotkeyFired {
    std::string overlay_name;
    bool enabled = false;
};
constexpr auto description(Of<OverlayHotkeyFired>) {
    return record("OverlayHotkeyFired", field<&OverlayHotkeyFired::overlay_name>(),
                  field<&OverlayHotkeyFired::enabled>());
}
inline constexpr PageEvent<OverlayHotkeyFired> overlay_hotkey_fired{"overlay-hotkey-fired"};

// The overlays, as far as buttons work them. A failure is that of saving: the change holds all the same.
struct OverlayControls {
    std::function<bool()> ready;                   // there is a screen for them
    std::function<bool()> hidden;                  // by the button, and not shown since by anybody
    std::function<std::size_t(bool hidden)> hide;  // answers how many windows that concerns
    std::function<void(bool held)> unlock;
    std::function<Result<>(bool on)> set_positioning;
    std::function<Result<>(std::string_view name, bool enabled)> set_enabled;
};

// What the buttons do. Push-to-talk does nothing here: whoever listens asks whether it is held.
struct Actions {
    settings::SettingsStore& settings;
    Emit pages;
    std::function<void()> request_race_update;
    OverlayControls overlays;

    void carry_out(const Fired& fired) const;  // may wait for the disk
};

}
