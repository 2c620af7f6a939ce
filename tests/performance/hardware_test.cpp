#include "base/log.h"
#include "base/record/json.h"
#include "performance/gpu_models.h"
#include "performance/requirements.h"
#include "platform/ask_child.h"

#include <gtest/gtest.h>

#include <future>

namespace {

using namespace performance;
using platform::VulkanDevice;
using enum HardwareTier;

VulkanDevice card(std::string name, std::uint64_t mb, VulkanDevice::Type type = VulkanDevice::discrete_gpu) {
    return {.name = std::move(name), .type = type, .local_memory = mb << 20};
}

TEST(Hardware, takes_the_adapter_that_a_game_would_draw_on) {
    using Devices = std::vector<VulkanDevice>;
    const auto built_in = card("Intel(R) UHD Graphics 770", 16'000, VulkanDevice::integrated_gpu);
    const auto software = card("llvmpipe", 32'000, VulkanDevice::cpu);
    for (const auto& [adapters, found] : std::vector<std::pair<Adapters, std::string>>{
             {Devices{card("Radeon RX 580", 8000), card("GeForce RTX 4070 Ti SUPER", 0)},
              "GeForce RTX 4070 Ti SUPER 16384 Nvidia High"},
             {Devices{card("GeForce GT 710", 1024), card("GeForce RTX 4090", 24'000)},
              "GeForce RTX 4090 24000 Nvidia Ultra"},
             {Devices{card("Card", 20'000), card("Intel(R) Arc(TM) A770", 16'000)},
              "Intel(R) Arc(TM) A770 16000 Intel Mid"},
             {Devices{card("A", 1024), card("B", 3072)}, "B 3072 Unknown Low"},
             {Devices{card("A", 2048), card("B", 3072)}, "A 2048 Unknown Low"},
             {Devices{software, built_in}, "Intel(R) UHD Graphics 770 0 Intel Low"},
             {Devices{software}, "Unknown GPU 0 Unknown Low"},
             {fail("no loader"), "Unknown GPU 0 Unknown Low"},
             {fail_with(platform::child_failed, "crashed"), "Unknown GPU (WMI failed) 0 Unknown Low"}}) {
        const HardwareInfo info = hardware_of({}, {.installed = 15'900ULL << 20}, adapters).value();
        EXPECT_EQ(fmt::format("{} {} {} {}", info.gpu_name, info.gpu_vram_mb, name_of(info.gpu_vendor),
                              name_of(info.tier)),
                  found);
        EXPECT_EQ(info.ram_gb, 16U);
        EXPECT_EQ(info.cpu_name, "Unknown CPU");
    }
    EXPECT_FALSE(hardware_of({}, {}, fail_with(platform::child_not_started, "no memory")));
}

TEST(Hardware, knows_models_by_name_and_reports_the_others_once) {
    for (const auto& [name, tier] : {std::pair("AMD Radeon RX 9070 XT", Ultra),
                                     {"AMD Radeon RX 9070", High},
                                     {"AMD Radeon RX 6950 XT", High},
                                     {"AMD Radeon RX 7900M", High},
                                     {"AMD Radeon RX 7700 XT", High},
                                     {"AMD Radeon RX 7700S", Mid},
                                     {"AMD Radeon RX 6650 XT", Mid},
                                     {"NVIDIA GeForce RTX 5050 Laptop GPU", Mid},
                                     {"Intel(R) Arc(TM) B580 Graphics", Mid},
                                     {"AMD Radeon HD 7900M Series", Low},
                                     {"AMD Radeon RX 6800", Low}})
        EXPECT_EQ(tier_of(name), tier) << name;
    EXPECT_EQ(model_memory_mb("NVIDIA Quadro P600"), 2048U);
    const LogCapture log;
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(hardware_of({}, {}, std::vector{card("XP6000", 0)})->gpu_vram_mb, 0U);
    EXPECT_EQ(log.count("Unrecognized GPU 'XP6000'"), 1U);
}

TEST(HardwareCache, detects_once_unless_that_fails_or_it_is_cleared) {
    int questions = 0;
    const auto ask_driver = [&]() -> Adapters {
        if (++questions == 1) return fail_with(platform::child_not_started, "no memory");
        if (questions == 2) return fail_with(platform::child_failed, "no answer within 5 s");
        return std::vector{card("GeForce RTX 3060", 12'288)};
    };
    HardwareCache cache(ask_driver, [] { return std::vector<VulkanDevice>(); });
    EXPECT_EQ(cache.gpu_summary(), "unavailable");
    EXPECT_TRUE(cache.gpu_summary().starts_with("Unknown GPU"));
    EXPECT_EQ(cache.cached_hardware_tier(), std::nullopt);
    auto other = std::async(std::launch::async, [&] { cache.warm_up(); });
    EXPECT_EQ(cache.gpu_summary(), "GeForce RTX 3060 (12288 MB, Nvidia)");
    EXPECT_EQ(cache.adapters()->size(), 1U);
    other.get();
    EXPECT_EQ(questions, 3) << "one answer serves everybody";
    EXPECT_EQ(cache.cached_hardware_tier(), Mid);
    cache.clear_hardware_info_cache();
    EXPECT_EQ(cache.cached_hardware_tier(), std::nullopt);
    cache.warm_up();
    EXPECT_EQ(questions, 4);
}

TEST(HardwareCache, believes_the_system_before_a_driver_that_hides_a_card) {
    HardwareCache cache([] { return std::vector{card("AMD Radeon(TM) Graphics", 512)}; },
                        [] {
                            return std::vector{card("AMD Radeon(TM) Graphics", 512),
                                               card("NVIDIA GeForce RTX 4070 Laptop GPU", 8188)};
                        });
    EXPECT_EQ(cache.gpu_summary(), "NVIDIA GeForce RTX 4070 Laptop GPU (8188 MB, Nvidia)");
}

TEST(Requirements, of_the_coach) {
    const auto judged = [](std::uint32_t cores, std::uint32_t ram, std::uint32_t vram, HardwareTier tier) {
        const auto check = evaluate_hardware_requirements(
            {.gpu_vram_mb = vram, .cpu_cores = cores, .ram_gb = ram, .tier = tier});
        std::string text = check.meets_recommended ? "good" : check.meets_minimum ? "enough" : "weak";
        for (const auto& warning : check.warnings)
            text +=
                fmt::format(", {} {}/{}", name_of(warning.severity), warning.current, warning.recommended);
        return text;
    };
    EXPECT_EQ(judged(6, 16, 0, Mid), "good");
    EXPECT_EQ(judged(6, 16, 4050, Mid), "good") << "shown as 4.0 GB";
    EXPECT_EQ(judged(5, 12, 3072, Mid),
              "good, Info 5 cores/6+ cores, Info 12 GB/16 GB, Info 3072 MB/4096 MB");
    EXPECT_EQ(judged(4, 16, 2048, Mid), "enough, Warning 4 cores/6+ cores, Warning 2048 MB/4096 MB");
    EXPECT_EQ(judged(8, 7, 4096, Mid), "weak, Critical 7 GB/16 GB");
    EXPECT_EQ(judged(8, 32, 8192, Low), "enough, Warning Low/Mid or higher");
}

TEST(Requirements, of_the_language_model) {
    constexpr std::uint64_t sixteen = 16ULL << 30;
    EXPECT_TRUE(language_model_requirements(6, {sixteen}, {.vulkan = true}).meets_recommended);
    EXPECT_FALSE(language_model_requirements(6, {sixteen - 1}, {.vulkan = true}).meets_recommended);
    EXPECT_TRUE(language_model_requirements(4, {sixteen / 2}, {.cuda = true}).meets_minimum);
    EXPECT_FALSE(language_model_requirements(16, {sixteen}, {}).meets_minimum);
}

}
