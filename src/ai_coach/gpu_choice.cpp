/*
 * Prepares the Vulkan environment for the language model through two variables, one that switches
 * layers off and one that pins llama.cpp to a device. A variable that is already set is left
 * alone. Both are read when Vulkan and the model's backend start up, so the functions have to run
 * before that.
 */
#include "ai_coach/gpu_choice.h"

#include "base/log.h"
#include "platform/environment.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <tuple>

namespace ai_coach {
namespace {

using platform::VulkanDevice;

constexpr LogTarget target{"corvex_lumora_lib::ai_coach::vulkan_device_picker"};
constexpr const char* layers_off = "VK_LOADER_LAYERS_DISABLE";
constexpr const char* chosen_device = "GGML_VK_VISIBLE_DEVICES";

std::string_view type_name(VulkanDevice::Type type) {
    // The type's number is the index here, so the order must follow the enum. A number of 5 or
    // more gives UNKNOWN.
    constexpr std::array<std::string_view, 5> names{"OTHER", "INTEGRATED_GPU", "DISCRETE_GPU", "VIRTUAL_GPU",
                                                    "CPU"};
    return type < names.size() ? names[type] : "UNKNOWN";
}

// A card that somebody bought to play with.
bool is_known_brand(const VulkanDevice& device) {
    // Matched as substrings, so spelling must agree with what comparable_gpu_name returns. The
    // space in "rx " accepts "rx 6800" but not "rx6800".
    constexpr std::array<std::string_view, 8> brands{"nvidia", "geforce", "rtx",   "gtx",
                                                     "quadro", "rx ",     "arc a", "radeon pro"};
    const std::string name = platform::comparable_gpu_name(device.name);
    return std::ranges::any_of(brands,
                               [&](std::string_view brand) { return name.find(brand) != std::string::npos; });
}

bool is_discrete(const VulkanDevice& device) { return device.type == VulkanDevice::discrete_gpu; }

}

void switch_vulkan_layers_off() {
    if (std::getenv(layers_off))
        return target.info("[VK_PICKER] VK_LOADER_LAYERS_DISABLE already set, respecting user value");
    target.info(
        "[VK_PICKER] Disabling all implicit Vulkan layers via VK_LOADER_LAYERS_DISABLE=* (prevents "
        "Oculus/Steam/RTSS/Afterburner/OBS layer hooks from crashing model load)");
    platform::set_environment(layers_off, "*");
}

std::optional<std::size_t> choose_gpu(std::span<const VulkanDevice> devices) {
    // A driver that only pretends to be a card is slower than the engine's own way on the processor.
    if (devices.size() == 1 && devices[0].type != VulkanDevice::cpu) return 0;
    // Tuples compare from the left: discrete first, then brand, then memory. A known discrete card
    // with 4 GB beats an unknown discrete one with 16 GB.
    const auto worth = [](const VulkanDevice& device) {
        return std::tuple(is_discrete(device), is_known_brand(device), device.local_memory);
    };
    const auto chosen = std::ranges::max_element(devices, {}, worth);
    // An empty list yields end, which must be ruled out before the dereference. Among several
    // devices without a discrete one, nothing is chosen.
    if (chosen == devices.end() || !is_discrete(*chosen)) return std::nullopt;
    // The result is a position in the given list, so the list must keep Vulkan's own device order
    // for the pin to hit the right card.
    return static_cast<std::size_t>(chosen - devices.begin());
}

void choose_language_model_gpu(const std::function<Result<std::vector<VulkanDevice>>()>& list_devices) {
    if (std::getenv(chosen_device))
        return target.info("[VK_PICKER] GGML_VK_VISIBLE_DEVICES already set, skipping auto-pick");
    const auto devices = list_devices();
    // A failed listing is only logged; the variable stays unset and the model can still load.
    if (!devices) return target.info("[VK_PICKER] {}", devices.error().text);

    if (devices->empty()) target.info("[VK_PICKER] No physical devices reported by Vulkan");
    for (std::size_t i = 0; i < devices->size(); ++i) {
        const VulkanDevice& device = (*devices)[i];
        target.info("[VK_PICKER] Vulkan device {}: '{}' vendor=0x{:04x} type={}", i, device.name,
                    device.vendor, type_name(device.type));
    }
    const auto chosen = choose_gpu(*devices);
    if (!chosen)
        return target.info("[VK_PICKER] No clear discrete GPU to pin; leaving llama.cpp Vulkan defaults");
    target.info("[VK_PICKER] Pinning llama.cpp Vulkan to device index {} via GGML_VK_VISIBLE_DEVICES",
                *chosen);
    platform::set_environment(chosen_device, std::to_string(*chosen));
}

}
