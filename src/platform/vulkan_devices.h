#pragma once
#include "base/result.h"

#include <cstdint>
#include <string>
#include <vector>

namespace platform {

struct VulkanDevice {
    enum Type : std::uint32_t { other, integrated_gpu, discrete_gpu, virtual_gpu, cpu };

    std::string name;  // as the driver says it
    std::uint32_t vendor = 0;
    Type type = other;
};

// In the order in which every user of Vulkan numbers them.
[[nodiscard]] Result<std::vector<VulkanDevice>> vulkan_devices();

}
