/*
 * Checks that the choice of a GPU is handed to the language model's engine through environment
 * variables, that values already set are kept, and that the log explains the outcome.
 */
#include "ai_coach/gpu_choice.h"
#include "base/log.h"

#include <gtest/gtest.h>

#include <cstdlib>

using platform::VulkanDevice;

namespace {

using Devices = std::vector<VulkanDevice>;

const VulkanDevice integrated{"Intel UHD", 0x8086, VulkanDevice::integrated_gpu};
const VulkanDevice geforce{"NVIDIA GeForce RTX 3070", 0x10de, VulkanDevice::discrete_gpu};

struct GpuChoiceForTheProcess : testing::Test {
    LogCapture log;
    // The environment belongs to the whole process, so a variable left behind would look like the
    // user's own setting to the next test.
    ~GpuChoiceForTheProcess() override {
        unsetenv("VK_LOADER_LAYERS_DISABLE");
        unsetenv("GGML_VK_VISIBLE_DEVICES");
    }
};

TEST_F(GpuChoiceForTheProcess, reaches_the_engine_through_the_environment) {
    ai_coach::switch_vulkan_layers_off();
    ai_coach::choose_language_model_gpu([] { return Devices{integrated, geforce}; });
    EXPECT_STREQ(std::getenv("VK_LOADER_LAYERS_DISABLE"), "*");
    // The position of the GeForce in the list, counted from 0.
    EXPECT_STREQ(std::getenv("GGML_VK_VISIBLE_DEVICES"), "1");
    EXPECT_TRUE(log.has("Vulkan device 0: 'Intel UHD' vendor=0x8086 type=INTEGRATED_GPU"));
}

TEST_F(GpuChoiceForTheProcess, leaves_alone_what_the_user_has_set) {
    // Even an empty value counts as set. Without that rule the single GeForce below would turn the
    // second variable into "0".
    setenv("VK_LOADER_LAYERS_DISABLE", "", 1);
    setenv("GGML_VK_VISIBLE_DEVICES", "", 1);
    ai_coach::switch_vulkan_layers_off();
    ai_coach::choose_language_model_gpu([] { return Devices{geforce}; });
    EXPECT_STREQ(std::getenv("VK_LOADER_LAYERS_DISABLE"), "");
    EXPECT_STREQ(std::getenv("GGML_VK_VISIBLE_DEVICES"), "");
}

TEST_F(GpuChoiceForTheProcess, says_why_there_is_none) {
    ai_coach::choose_language_model_gpu([] { return Devices{}; });
    EXPECT_TRUE(log.has("[VK_PICKER] No physical devices reported by Vulkan"));
    EXPECT_TRUE(log.has("[VK_PICKER] No clear discrete GPU to pin; leaving llama.cpp Vulkan defaults"));
}

}
