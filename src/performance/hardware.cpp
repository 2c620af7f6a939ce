/*
 * Finds out which graphics card, processor and memory the machine has, and keeps the answer.
 * HardwareCache asks the system for its cards and turns to the driver only when that list is
 * empty; hardware_of then picks one adapter, settles its name and memory, and derives vendor and
 * tier from the name. A finished result is held under a lock, with its tier copied to an atomic so
 * that it can be read without waiting. Where both locks are needed, found_ is taken before
 * adapters_, and new code must keep that order.
 */
#include "performance/hardware.h"

#include "base/log.h"
#include "base/numbers.h"
#include "base/record/json.h"
#include "base/reports.h"
#include "performance/gpu_models.h"
#include "platform/ask_child.h"

#include <algorithm>
#include <cmath>

namespace performance {
namespace {

using platform::VulkanDevice;

constexpr LogTarget log{"corvex_lumora_lib::performance::hardware_detector"};

// The driver gave no answer, as while a game loads: asked later, it may.
constexpr std::string_view silent_gpu = "Unknown GPU (WMI failed)";

struct Gpu {
    std::string name = "Unknown GPU";
    std::uint32_t memory_mb = 0;
};

void report_unrecognized_gpu(const std::string& name, std::uint32_t memory_mb) {
    // The key is the name alone, so the same name with another memory size does not count as new.
    if (!first_time("unrecognized GPU " + name)) return;
    log.info("[PERFORMANCE] Unrecognized GPU '{}' (reported VRAM: {} MB) - reporting to Sentry", name,
             memory_mb);
    file_report(Report{.level = Report::Level::warning,
                       .message = fmt::format("Unrecognized GPU: {} ({} MB)", name, memory_mb)}
                    .tag("unknown_gpu", "true")
                    .extra("gpu_name", json_quoted(name))
                    .extra("reported_vram_mb", to_json(memory_mb)));
}

// Whole mebibytes: 8589934592 bytes give 8192. The limit is applied before the cast, so a huge
// value stops at the maximum instead of wrapping. An integrated GPU counts as 0, which ranks it
// below any card with memory of its own.
std::uint32_t own_memory_mb(const VulkanDevice& adapter) {
    if (adapter.type == VulkanDevice::integrated_gpu) return 0;
    return static_cast<std::uint32_t>(std::min<std::uint64_t>(adapter.local_memory >> 20, UINT32_MAX));
}

// A card that somebody bought to play with, of several by one maker that with the most memory; else one with
// far more than the rest, else the first.
const VulkanDevice& choose_adapter(const std::vector<VulkanDevice>& adapters) {
    using Brand = std::vector<std::string_view>;
    // The list must not be empty, since the largest element is dereferenced. Brands are tried in
    // order, so an RTX card with 8192 MB wins over an RX card with 16384 MB.
    for (const Brand& brand :
         {Brand{"nvidia", "geforce", "rtx", "gtx", "quadro"}, Brand{"rx "}, Brand{"arc a"}}) {
        const auto memory_of_brand = [&](const VulkanDevice& adapter) -> std::optional<std::uint32_t> {
            const std::string name = platform::comparable_gpu_name(adapter.name);
            const auto is_named = [&](std::string_view part) { return name.find(part) != std::string::npos; };
            return std::ranges::any_of(brand, is_named) ? std::optional(own_memory_mb(adapter))
                                                        : std::nullopt;
        };
        // An adapter of another brand projects to nullopt, which sorts below every number, even 0.
        // The best is therefore nullopt only when no adapter has this brand.
        const VulkanDevice& best = *std::ranges::max_element(adapters, {}, memory_of_brand);
        if (memory_of_brand(best)) return best;
    }
    const auto [smallest, largest] = std::ranges::minmax_element(adapters, {}, own_memory_mb);
    // Only the smallest is compared, and the largest must exceed twice its memory: 8192 against
    // 4096 keeps the first adapter, 8192 against 2048 takes the largest. The 64-bit factor keeps
    // the doubling from overflowing.
    return own_memory_mb(*largest) > 2ULL * own_memory_mb(*smallest) ? *largest : adapters.front();
}

Gpu measured(const VulkanDevice& adapter) {
    Gpu gpu{.memory_mb = own_memory_mb(adapter)};
    if (!adapter.name.empty()) gpu.name = adapter.name;
    if (gpu.memory_mb > 0) {
        log.info("[PERFORMANCE] Detected GPU: {} ({} MB VRAM via DXGI)", gpu.name, gpu.memory_mb);
        return gpu;
    }
    log.info("[PERFORMANCE] DXGI VRAM unavailable for {}, falling back to WMI", gpu.name);
    // An integrated GPU keeps 0 MB and is not reported. For any other type the memory is looked up
    // by model name, and only a failed lookup is reported.
    if (adapter.type != VulkanDevice::integrated_gpu) {
        gpu.memory_mb = model_memory_mb(gpu.name).value_or(0);
        if (gpu.memory_mb == 0) report_unrecognized_gpu(gpu.name, 0);
    }
    log.info("[PERFORMANCE] Detected GPU: {} ({} MB VRAM)", gpu.name, gpu.memory_mb);
    return gpu;
}

// The two child errors must be told apart before real_adapters, which turns every error into an
// empty list. A child that did not start fails the detection, one that failed gives the silent
// GPU, and any other error ends as "Unknown GPU".
Result<Gpu> gpu_among(const Adapters& listed) {
    if (!listed && listed.error().code == platform::child_not_started)
        return fail("WMI error: Failed to connect to WMI: {}", listed.error().text);
    if (!listed && listed.error().code == platform::child_failed) {
        log.info("[PERFORMANCE] WMI/COM panicked during GPU detection: {}", listed.error().text);
        report_unrecognized_gpu(fmt::format("(WMI panic: {})", listed.error().text), 0);
        return Gpu{.name = std::string(silent_gpu)};
    }
    const std::vector<VulkanDevice> adapters = real_adapters(listed);
    for (std::size_t i = 0; i < adapters.size(); ++i)
        log.info("[PERFORMANCE] WMI GPU {}: {} ({} MB)", i,
                 adapters[i].name.empty() ? "unnamed" : adapters[i].name, own_memory_mb(adapters[i]));
    if (!adapters.empty()) return measured(choose_adapter(adapters));
    log.info("[PERFORMANCE] No GPU detected via WMI");
    report_unrecognized_gpu("(none detected)", 0);
    return Gpu();
}

}

std::vector<VulkanDevice> real_adapters(const Adapters& listed) {
    std::vector<VulkanDevice> adapters = listed.value_or(std::vector<VulkanDevice>());
    std::erase_if(adapters, [](const VulkanDevice& adapter) { return adapter.type == VulkanDevice::cpu; });
    return adapters;
}

Result<HardwareInfo> hardware_of(const platform::Processor& processor, const platform::Memory& memory,
                                 const Adapters& listed) {
    const Gpu gpu = TRY(gpu_among(listed));
    // The memory is rounded to whole gibibytes, so 15.9 becomes 16.
    return HardwareInfo{.gpu_name = gpu.name,
                        .gpu_vram_mb = gpu.memory_mb,
                        .gpu_vendor = vendor_of(gpu.name),
                        .cpu_name = processor.name.empty() ? "Unknown CPU" : processor.name,
                        .cpu_cores = processor.cores,
                        .ram_gb = saturated<std::uint32_t>(std::round(in_gibibytes(memory.installed))),
                        .tier = tier_of(gpu.name)};
}

Adapters HardwareCache::adapters() {
    // The lock is held while the driver is asked, so a second caller waits and gets the kept
    // answer instead of asking again.
    const auto known = adapters_.lock();
    if (*known) return **known;
    Adapters answer = ask_driver_();
    // An error with a code is not kept, so the next call asks again. An error with code 0 is kept
    // like a success until the cache is cleared.
    const bool may_answer_later = !answer && answer.error().code != 0;
    if (!may_answer_later) *known = answer;
    return answer;
}

Result<HardwareInfo> HardwareCache::get_hardware_info_cached() {
    // Read before waiting for the lock: a caller that waited through another's first detection
    // does not log its result as cached.
    const bool was_known = tier_ != unknown;
    const auto found = found_.lock();
    if (*found && was_known)
        log.info("[PERFORMANCE] Returning cached hardware info: {} ({})", (*found)->gpu_name,
                 name_of((*found)->tier));
    if (*found) return **found;

    log.info("[PERFORMANCE] Detecting hardware...");
    const std::vector<VulkanDevice> cards = ask_system_();
    Result<HardwareInfo> detected =
        hardware_of(platform::processor(), platform::memory(), cards.empty() ? adapters() : Adapters(cards));
    if (!detected) {
        log.info("[PERFORMANCE] Hardware detection failed: {}", detected.error().text);
        return detected;
    }
    // The result is handed out but not kept, so the tier stays unknown and the next call detects
    // again. A failed detection is not kept either.
    if (detected->gpu_name == silent_gpu) return detected;
    const HardwareInfo& info = found->emplace(*detected);
    tier_ = static_cast<std::uint8_t>(info.tier);
    log.info("[PERFORMANCE] Hardware detected: GPU={} ({}), VRAM={}MB, CPU={} ({}c), RAM={}GB, Tier={}",
             info.gpu_name, name_of(info.gpu_vendor), info.gpu_vram_mb, info.cpu_name, info.cpu_cores,
             info.ram_gb, name_of(info.tier));
    return detected;
}

void HardwareCache::clear_hardware_info_cache() {
    // Held to the end, so that no detection can store a result between the resets and then lose
    // its tier. The adapters must go too, or the next detection could reuse the old driver answer.
    const auto found = found_.lock();
    found->reset();
    adapters_.lock()->reset();
    tier_ = unknown;
    log.info("[PERFORMANCE] Hardware cache cleared");
}

void HardwareCache::warm_up() {
    if (const auto info = get_hardware_info_cached(); !info)
        log.info("[PERFORMANCE] Hardware detection during warm-up failed: {}", info.error().text);
}

std::string HardwareCache::gpu_summary() {
    // May start a detection or wait for one, unlike cached_hardware_tier.
    const auto info = get_hardware_info_cached();
    if (!info) return "unavailable";
    return fmt::format("{} ({} MB, {})", info->gpu_name, info->gpu_vram_mb, name_of(info->gpu_vendor));
}

std::optional<HardwareTier> HardwareCache::cached_hardware_tier() const {
    const std::uint8_t tier = tier_;
    return tier == unknown ? std::nullopt : std::optional(static_cast<HardwareTier>(tier));
}

}
