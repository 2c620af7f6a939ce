#pragma once
#include "input/buttons/input_processor.h"
#include "platform/controllers.h"

// The two threads that feed the processor. Where there is no display or no way to controllers, one says so in
// the log and ends; the other works on.
namespace input {

[[nodiscard]] std::jthread start_keyboard_monitor(InputProcessor& processor);

// Owns all controllers, so it also shows their axes to `see_axes`, every 10 ms.
[[nodiscard]] std::jthread start_gamepad_monitor(
    InputProcessor& processor, std::function<void(std::span<const platform::Controller>)> see_axes);

}
