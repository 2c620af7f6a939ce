#pragma once
#include "platform/vulkan_devices.h"

#include <functional>
#include <optional>
#include <span>

namespace ai_coach {

// The index of the graphics card that the language model should run on. None: its engine decides.
[[nodiscard]] std::optional<std::size_t> choose_gpu(std::span<const platform::VulkanDevice> devices);

// Tells the language model's engine, and every layer of the graphics driver that might disturb it. What the
// user has set stays. Before any thread can load a model.
void choose_language_model_gpu(
    const std::function<Result<std::vector<platform::VulkanDevice>>()>& devices = platform::vulkan_devices);

}
