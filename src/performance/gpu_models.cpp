#include "performance/gpu_models.h"

#include "base/assets.h"
#include "base/record/json.h"
#include "base/text.h"
#include "platform/vulkan_devices.h"

#include <algorithm>

namespace performance {
namespace {

// The first row that fits decides, so "4070 ti super" stands above "4070".
template <class T>
struct Row {
    std::vector<std::string> names;
    T is{};
};
template <class T>
constexpr auto description(Of<Row<T>>) {
    return record("Row", field<&Row<T>::names>(required), field<&Row<T>::is>(required));
}

struct GpuModels {
    std::vector<Row<GpuVendor>> vendors;
    std::vector<Row<HardwareTier>> tiers;
    std::vector<Row<std::uint32_t>> memory_mb, memory_mb_by_word;
};
constexpr auto description(Of<GpuModels>) {
    using M = GpuModels;
    return record("GpuModels", field<&M::vendors>(), field<&M::tiers>(), field<&M::memory_mb>(),
                  field<&M::memory_mb_by_word>());
}

const GpuModels& models() {
    static const GpuModels table = asset("hardware/gpu_models.json").and_then(from_json<GpuModels>).value();
    return table;
}

template <class T>
std::optional<T> first_fit(const std::vector<Row<T>>& rows, const auto& fits) {
    const auto row =
        std::ranges::find_if(rows, [&](const Row<T>& each) { return std::ranges::any_of(each.names, fits); });
    return row == rows.end() ? std::nullopt : std::optional(row->is);
}

auto is_part_of(std::string_view gpu_name) {
    return [name = platform::comparable_gpu_name(gpu_name)](const std::string& part) {
        return name.find(part) != std::string::npos;
    };
}

auto is_word_of(std::string_view gpu_name) {
    std::string name = " " + platform::comparable_gpu_name(gpu_name) + " ";
    std::ranges::replace_if(
        name, [](char c) { return (c < 'a' || c > 'z') && (c < '0' || c > '9'); }, ' ');
    return [name](const std::string& word) { return name.find(" " + word + " ") != std::string::npos; };
}

}

GpuVendor vendor_of(std::string_view gpu_name) {
    return first_fit(models().vendors, is_part_of(gpu_name)).value_or(GpuVendor::Unknown);
}

HardwareTier tier_of(std::string_view gpu_name) {
    return first_fit(models().tiers, is_part_of(gpu_name)).value_or(HardwareTier::Low);
}

std::optional<std::uint32_t> model_memory_mb(std::string_view gpu_name) {
    const auto memory = first_fit(models().memory_mb, is_part_of(gpu_name));
    return memory ? memory : first_fit(models().memory_mb_by_word, is_word_of(gpu_name));
}

}
