#pragma once
#include "performance/hardware.h"

// Is the machine strong enough: for the coach, and for the language model?
namespace performance {

enum class RequirementSeverity : std::uint8_t { Info, Warning, Critical };
constexpr auto description(Of<RequirementSeverity>) {
    return enumeration("RequirementSeverity", "Info", "Warning", "Critical");
}

// In English; the pages word it anew by its component.
struct RequirementWarning {
    std::string component, current, minimum, recommended;
    RequirementSeverity severity = RequirementSeverity::Info;
    std::vector<std::string> affected_features;
};
constexpr auto description(Of<RequirementWarning>) {
    using W = RequirementWarning;
    return record("RequirementWarning", field<&W::component>(), field<&W::current>(), field<&W::minimum>(),
                  field<&W::recommended>(), field<&W::severity>(), field<&W::affected_features>());
}

struct SystemRequirementsCheck {
    HardwareInfo hardware;
    bool meets_minimum = false, meets_recommended = false;
    std::vector<RequirementWarning> warnings;
};
constexpr auto description(Of<SystemRequirementsCheck>) {
    using C = SystemRequirementsCheck;
    return record("SystemRequirementsCheck", field<&C::hardware>(), field<&C::meets_minimum>(),
                  field<&C::meets_recommended>(), field<&C::warnings>());
}

[[nodiscard]] SystemRequirementsCheck evaluate_hardware_requirements(const HardwareInfo& hardware);

struct SystemRequirements {
    std::uint64_t cpu_cores = 0;
    double total_ram_gb = 0, available_ram_gb = 0;
    bool meets_minimum = false, meets_recommended = false;
    bool has_cuda = false, has_vulkan = false, has_gpu_acceleration = false;
};
constexpr auto description(Of<SystemRequirements>) {
    using R = SystemRequirements;
    return record("SystemRequirements", field<&R::cpu_cores>(), field<&R::total_ram_gb>(),
                  field<&R::available_ram_gb>(), field<&R::meets_minimum>(), field<&R::meets_recommended>(),
                  field<&R::has_cuda>(), field<&R::has_vulkan>(), field<&R::has_gpu_acceleration>());
}

struct GpuAcceleration {
    bool cuda = false, vulkan = false;
};
[[nodiscard]] SystemRequirements language_model_requirements(std::uint32_t cores,
                                                             const platform::Memory& memory,
                                                             GpuAcceleration gpu);
// Measures processor and memory anew each time.
[[nodiscard]] SystemRequirements probe_system_requirements(const Adapters& listed);

}
