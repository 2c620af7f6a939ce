#pragma once
#include "base/result.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct VulkanDevice {
    enum Type : std::uint32_t { other, integrated_gpu, discrete_gpu, virtual_gpu, cpu };

    std::string name;  // as the driver says it
    std::uint32_t vendor = 0;
    Type type = other;
    std::uint64_t local_memory = 0;  // bytes of its largest heap; an integrated one borrows them
};

// In the order in which every user of Vulkan numbers them. A graphics driver may abort or hang, so a child
// process asks it; an error with a code is a `ChildFailure`, one without says that there is no Vulkan.
[[nodiscard]] Result<std::vector<VulkanDevice>> vulkan_devices();

// What that child does, when the program is started with this argument.
inline constexpr std::string_view list_vulkan_devices_argument = "--list-graphics-adapters";
[[noreturn]] void list_vulkan_devices_for_parent();

// In lower case, without trademark signs: "intel arc a770"
[[nodiscard]] std::string comparable_gpu_name(std::string_view name);

}
