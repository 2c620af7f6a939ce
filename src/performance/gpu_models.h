#pragma once
#include "performance/records.h"

// What the name of a graphics adapter tells, by assets/hardware/gpu_models.json.
namespace performance {

[[nodiscard]] GpuVendor vendor_of(std::string_view gpu_name);
[[nodiscard]] HardwareTier tier_of(std::string_view gpu_name);
[[nodiscard]] std::optional<std::uint32_t> model_memory_mb(std::string_view gpu_name);

}
