#include "performance/requirements.h"

#include "base/log.h"

#include <algorithm>
#include <cmath>

namespace performance {
namespace {

using enum RequirementSeverity;

constexpr LogTarget log{"corvex_lumora_lib::performance::commands"};

struct Requirement {
    std::string_view component;
    std::uint32_t HardwareInfo::*amount;
    std::uint32_t minimum, recommended;
    std::string_view unit, recommended_unit;
    std::array<std::string_view, 2> affected;
    bool may_be_unknown = false;  // and is 0 then
    double shown_in = 1;          // the step of the figure that people see
};
constexpr std::array<Requirement, 3> requirements{{
    {"CPU Cores",
     &HardwareInfo::cpu_cores,
     4,
     6,
     " cores",
     "+ cores",
     {"Level 5/6 coaching may cause lag", "Voice coaching may stutter"}},
    {"RAM",
     &HardwareInfo::ram_gb,
     8,
     16,
     " GB",
     " GB",
     {"Multiple overlays may cause stuttering", "Voice coaching may be delayed"}},
    {"GPU VRAM",
     &HardwareInfo::gpu_vram_mb,
     2048,
     4096,
     " MB",
     " MB",
     {"Overlays may impact game FPS", "Consider lowering game graphics settings"},
     true,
     102.4},  // tenths of a GB: a card of 4 GB reports a little less
}};

std::uint32_t as_shown(const Requirement& of, std::uint32_t amount) {
    return static_cast<std::uint32_t>(std::round(std::round(amount / of.shown_in) * of.shown_in));
}

RequirementWarning shortfall(const Requirement& of, std::uint32_t amount) {
    return {.component = std::string(of.component),
            .current = fmt::format("{}{}", amount, of.unit),
            .minimum = fmt::format("{}{}", of.minimum, of.unit),
            .recommended = fmt::format("{}{}", of.recommended, of.recommended_unit),
            .severity = amount < of.minimum    ? Critical
                        : amount == of.minimum ? Warning
                                               : Info,
            .affected_features = {of.affected.begin(), of.affected.end()}};
}

RequirementWarning low_tier() {
    return {.component = "GPU Tier",
            .current = "Low",
            .minimum = "Low",
            .recommended = "Mid or higher",
            .severity = Warning,
            .affected_features = {"Level 6 Race Engineer may cause lag",
                                  "Consider disabling advanced coaching levels"}};
}

GpuAcceleration probe_gpu_acceleration(const Adapters& listed) {
    const auto adapters = real_adapters(listed);
    const GpuAcceleration found{.cuda = platform::has_cuda(), .vulkan = !adapters.empty()};
    if (found.cuda) log_info("NVIDIA GPU detected (CUDA drivers present)");
    if (!first_time("GPU acceleration")) return found;
    if (found.vulkan)
        log_info("Vulkan detected: {} (used for GPU acceleration)", adapters.front().name);
    else
        log_info("GPU Detection Results: CUDA={}, Vulkan={}", found.cuda, found.vulkan);
    return found;
}

}

SystemRequirementsCheck evaluate_hardware_requirements(const HardwareInfo& hardware) {
    SystemRequirementsCheck check{.hardware = hardware};
    for (const Requirement& requirement : requirements) {
        const std::uint32_t amount = as_shown(requirement, hardware.*requirement.amount);
        if (amount < requirement.recommended && (amount > 0 || !requirement.may_be_unknown))
            check.warnings.push_back(shortfall(requirement, amount));
    }
    if (hardware.tier == HardwareTier::Low) check.warnings.push_back(low_tier());

    RequirementSeverity worst = Info;
    for (const RequirementWarning& warning : check.warnings) worst = std::max(worst, warning.severity);
    check.meets_minimum = worst < Critical;
    check.meets_recommended = worst < Warning;
    log.info("[PERFORMANCE] System requirements check: meets_minimum={}, meets_recommended={}, warnings={}",
             check.meets_minimum, check.meets_recommended, check.warnings.size());
    return check;
}

SystemRequirements language_model_requirements(std::uint32_t cores, const platform::Memory& memory,
                                               GpuAcceleration gpu) {
    const double total = in_gibibytes(memory.installed);
    const bool is_accelerated = gpu.cuda || gpu.vulkan;
    return {.cpu_cores = cores,
            .total_ram_gb = total,
            .available_ram_gb = in_gibibytes(memory.available),
            .meets_minimum = cores >= 4 && total >= 8 && is_accelerated,
            .meets_recommended = cores >= 6 && total >= 16 && is_accelerated,
            .has_cuda = gpu.cuda,
            .has_vulkan = gpu.vulkan,
            .has_gpu_acceleration = is_accelerated};
}

SystemRequirements probe_system_requirements(const Adapters& listed) {
    return language_model_requirements(platform::processor().cores, platform::memory(),
                                       probe_gpu_acceleration(listed));
}

}
