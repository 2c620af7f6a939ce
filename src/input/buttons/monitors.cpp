/*
 * Feeds the processor from two threads, one for the keyboard and one for controllers. Each turns
 * what the platform reports into a `ButtonEvent` and sends it, presses and releases alike. The
 * controller thread also passes on what each poll returns. Both hold the processor by reference,
 * so it must outlive them.
 */
#include "input/buttons/monitors.h"

#include "base/threads.h"
#include "input/buttons/log.h"
#include "platform/key_watch.h"
#include "settings/key_names.h"

#include <set>

namespace input {
namespace {

using platform::Controller;

// Ordinary buttons are counted from one, so code 0 is "1". From the first hat button on, the
// remainder by four gives the direction: 0 is Up, 1 Right, 2 Down and 3 Left.
std::string button_name(std::uint32_t button) {
    constexpr std::array directions{"Up", "Right", "Down", "Left"};
    if (button < platform::first_hat_button) return std::to_string(button + 1);
    return fmt::format("DPad{}", directions[button % directions.size()]);
}

// Takes the name along with the code, since a binding may match by either.
Button button_of(std::uint32_t key) {
    return settings::KeyboardButton{key, std::string(settings::key_name_for_code(key))};
}

platform::ControllerWatcher controller_watcher(InputProcessor& processor) {
    return {.connected =
                [](const Controller& controller) {
                    // A vendor or product that is not known shows as 0000.
                    input_log.info("Gamepad connected: {} (ID: {}, vid: {:04X}, pid: {:04X})",
                                   controller.name, controller.id, controller.vendor.value_or(0),
                                   controller.product.value_or(0));
                },
            .disconnected =
                [](const Controller& controller) {
                    input_log.info("Gamepad disconnected: ID {}", controller.id);
                },
            .button =
                [&processor, seen = std::set<std::pair<std::uint32_t, std::uint32_t>>()](
                    const Controller& controller, std::uint32_t button, bool pressed) mutable {
                    // Each pair of controller and button is logged at its first press only. A
                    // release is not entered in `seen`, as the test of `pressed` comes first.
                    if (pressed && seen.emplace(controller.id, button).second)
                        input_log.info("Gamepad button mapped: Device {} Button {} (code {})", controller.id,
                                       button_name(button), button);
                    processor.send({settings::GamepadButton{controller.id, button}, pressed});
                }};
}

}

std::jthread start_keyboard_monitor(InputProcessor& processor) {
    return start_thread("keyboard-monitor", [&processor](const std::stop_token& stop) {
        input_log.info("Keyboard monitor thread started");
        const auto watched = platform::watch_keys(
            stop, {.watching = [] { input_log.info("[INPUT] {}", platform::keys_are_watched); },
                   .key =
                       [&](const platform::Key& key, bool pressed) {
                           ButtonEvent event{button_of(key.code), pressed};
                           // The code without Num Lock goes along as the old name, so a binding
                           // stored under it still works while nothing is bound to the code
                           // itself.
                           if (key.without_num_lock) event.old_name = button_of(*key.without_num_lock);
                           processor.send(std::move(event));
                       }});
        // A failed watch is only logged; the thread then ends in the ordinary way.
        if (!watched) input_log.info("[INPUT] {}: {}", platform::keys_are_not_watched, watched.error().text);
        input_log.info("Keyboard monitor thread stopped");
    });
}

std::jthread start_gamepad_monitor(InputProcessor& processor,
                                   std::function<void(std::span<const Controller>)> see_axes) {
    return start_thread(
        "gamepad-monitor", [&processor, see_axes = std::move(see_axes)](const std::stop_token& stop) {
            input_log.info("Gamepad monitor thread started");
            // Opened on this thread, which also does the polling. On failure it ends here, and
            // `see_axes` is never called.
            const auto controllers = platform::Controllers::open(controller_watcher(processor));
            if (!controllers) {
                input_log.info("Failed to initialize the gamepad library: {}", controllers.error().text);
                return;
            }
            // Without any, there is only one being plugged in to look out for.
            for (std::chrono::milliseconds pause{0}; sleep_unless_stopped(stop, pause);) {
                const auto all = (*controllers)->poll();
                see_axes(all);
                // With a controller there are up to 100 polls a second, without one about four.
                // The first comes at once, as the pause starts at zero.
                pause = std::chrono::milliseconds(all.empty() ? 250 : 10);
            }
            input_log.info("Gamepad monitor thread stopped");
        });
}

}
