#pragma once
#include "platform/vulkan_devices.h"

namespace platform {

// What games draw on, where the system itself knows it: on Windows, where they use Direct3D. Vulkan knows
// none of an older card, and a maker's layer may show it only one of a laptop's two. Empty on Linux.
[[nodiscard]] std::vector<VulkanDevice> graphics_cards();

}
