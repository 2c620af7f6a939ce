#include "app/subsystems/input.h"

#include "app/subsystems/overlays.h"
#include "input/buttons/actions.h"
#include "input/buttons/log.h"
#include "input/buttons/monitors.h"
#include "platform/audio_device.h"

namespace app {
namespace {

input::OverlayControls overlay_controls(overlays::WindowManager& windows, overlays::Layouts& layouts) {
    return {.ready = [&] { return windows.started(); },
            .hidden = [&] { return windows.hidden_by_hotkey(); },
            .hide =
                [&](bool hidden) {
                    windows.hide_by_hotkey(hidden);
                    return windows.windows_to_show();
                },
            .unlock = [&](bool held) { windows.set_ctrl_positioning(held); },
            .set_positioning = [&](bool on) { return layouts.apply_always_display_overlays(on); },
            .set_enabled = [&](std::string_view name,
                               bool enabled) { return layouts.set_enabled(name, enabled); }};
}

}

Input::Input(AppState& state, settings::SettingsStore& settings, driving::CoachingState& coaching_state,
             Overlays& overlays)
    : buttons(settings,
              std::bind_front(
                  &input::Actions::carry_out,
                  input::Actions{.settings = settings,
                                 .pages = state.emit,
                                 .request_race_update = [&] { coaching_state.race_update_wanted = true; },
                                 .overlays = overlay_controls(overlays.windows, overlays.layouts)})),
      haptics(settings, platform::system_audio(), state.clock),
      haptic_outputs(settings, haptics, state.clock) {
    input::input_log.info("Starting input manager...");
    keyboard = input::start_keyboard_monitor(buttons);
    controllers = input::start_gamepad_monitor(buttons, [this](auto seen) { pedals.see(seen); });
    input::input_log.info("Input manager started");
    state.progress.reached("PTT Input Manager initialized");
    log_info("[STARTUP] Ctrl key callback registered for overlay repositioning");
    state.modules.offer(buttons.capture, pedals, haptic_outputs);
    state.steps.haptics = haptics.step();
}

}
