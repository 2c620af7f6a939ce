#pragma once
#include "platform/vulkan_devices.h"

#include <functional>
#include <optional>
#include <span>

namespace ai_coach {

// The index of the graphics card that the language model should run on. None: its engine decides.
[[nodiscard]] std::optional<std::size_t> choose_gpu(std::span<const platform::VulkanDevice> devices);

// Both tell libraries through the environment, and leave alone what the user has set there.
// Every layer of the graphics driver that might disturb it or the language model; before anybody asks it.
void switch_vulkan_layers_off();
// The language model's engine, before its first load. Waits for the graphics driver.
void choose_language_model_gpu(
    const std::function<Result<std::vector<platform::VulkanDevice>>()>& list_devices);

}
