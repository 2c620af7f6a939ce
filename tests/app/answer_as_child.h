#pragma once
#include "platform/vulkan_devices.h"

// Who starts the subsystems includes this once: they ask for the graphics cards in a second process, which
// starts this very program.
[[gnu::constructor]] static void answer_as_child(int count, char** arguments) {
    if (count == 2 && arguments[1] == platform::list_vulkan_devices_argument)
        platform::list_vulkan_devices_for_parent();
}
