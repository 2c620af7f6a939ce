#pragma once
#include "base/guarded.h"
#include "base/result.h"
#include "performance/records.h"
#include "platform/graphics_cards.h"
#include "platform/machine.h"

#include <atomic>
#include <functional>

namespace performance {

using Adapters = Result<std::vector<platform::VulkanDevice>>;

[[nodiscard]] constexpr double in_gibibytes(std::uint64_t bytes) {
    return static_cast<double>(bytes) / (1 << 30);
}

// Those that are no software renderer.
[[nodiscard]] std::vector<platform::VulkanDevice> real_adapters(const Adapters& listed);

// The machine, with the adapter that a simulator would draw on. Fails only when nobody could ask for the
// adapters: a driver that crashed is a finding.
[[nodiscard]] Result<HardwareInfo> hardware_of(const platform::Processor& processor,
                                               const platform::Memory& memory, const Adapters& listed);

// Everybody asks here: the first detects, which takes up to seconds, and the others wait for what it finds.
class HardwareCache {
public:
    explicit HardwareCache(
        std::function<Adapters()> ask_driver = platform::vulkan_devices,
        std::function<std::vector<platform::VulkanDevice>()> ask_system = platform::graphics_cards)
        : ask_driver_(std::move(ask_driver)), ask_system_(std::move(ask_system)) {}

    [[nodiscard]] Adapters adapters();
    [[nodiscard]] Result<HardwareInfo> get_hardware_info_cached();
    void clear_hardware_info_cache();
    void warm_up();
    // "NVIDIA GeForce RTX 4070 (12282 MB, Nvidia)", or "unavailable"
    [[nodiscard]] std::string gpu_summary();

    // For the loop: never detects, never waits. None: not detected yet.
    [[nodiscard]] std::optional<HardwareTier> cached_hardware_tier() const;

private:
    static constexpr std::uint8_t unknown = 255;

    std::function<Adapters()> ask_driver_;
    std::function<std::vector<platform::VulkanDevice>()> ask_system_;
    // Held during a detection; the second within the first
    Guarded<std::optional<HardwareInfo>> found_;
    Guarded<std::optional<Adapters>> adapters_;
    std::atomic<std::uint8_t> tier_ = unknown;
};

}
