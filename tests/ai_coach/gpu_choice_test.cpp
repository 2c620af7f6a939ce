/*
 * Checks which position in the list of Vulkan devices is chosen, or that none is when no device
 * clearly qualifies.
 */
#include "ai_coach/gpu_choice.h"

#include <gtest/gtest.h>

using platform::VulkanDevice;

namespace {

using Devices = std::vector<VulkanDevice>;

const VulkanDevice integrated{"Intel UHD", 0x8086, VulkanDevice::integrated_gpu};
const VulkanDevice geforce{"NVIDIA GeForce RTX 3070", 0x10de, VulkanDevice::discrete_gpu};
// The sizes are 1 and 24 GiB, to tell two discrete cards apart; without ULL the shift of 24 would
// overflow an int.
const VulkanDevice small{"NVIDIA GeForce GT 710", 0x10de, VulkanDevice::discrete_gpu, 1ULL << 30},
    large{"NVIDIA GeForce RTX 4090", 0x10de, VulkanDevice::discrete_gpu, 24ULL << 30};
const VulkanDevice unbranded{"Graphics Card", 0x1002, VulkanDevice::discrete_gpu};
const VulkanDevice software{"llvmpipe", 0x10005, VulkanDevice::cpu};
// Vendor and name match, but the type is none of those used above, so it isn't chosen.
const VulkanDevice future{"nvidia something", 0x10de, static_cast<VulkanDevice::Type>(9)};

TEST(GpuChoice, takes_the_card_that_somebody_bought) {
    // Between equal cards the first wins: two unbranded ones after the integrated give 1.
    const struct {
        Devices devices;
        std::optional<std::size_t> chosen;
    } cases[] = {
        {{integrated, geforce}, 1},
        {{unbranded, geforce}, 1},
        {{integrated, small, large}, 2},
        {{integrated, unbranded, unbranded}, 1},
        {{integrated, software}, std::nullopt},
        {{integrated, future}, std::nullopt},
        {{integrated}, 0},
        {{software}, std::nullopt},
        {{}, std::nullopt},
    };
    for (const auto& [devices, chosen] : cases) EXPECT_EQ(ai_coach::choose_gpu(devices), chosen);
}

}
