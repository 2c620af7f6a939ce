// A Vulkan driver that draws nothing. Its adapters stand in STAND_IN_ADAPTERS, one a line: "type MiB name",
// with the type as Vulkan numbers it. "abort" and "hang" there make it fail as real ones do. The loader takes
// it through VK_ICD_FILENAMES.
#include <unistd.h>
#include <vulkan/vk_icd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <map>
#include <sstream>
#include <string>
#include <vector>

namespace {

// The loader writes into the beginning of whatever it is handed.
struct Adapter {
    VK_LOADER_DATA loader{ICD_LOADER_MAGIC};
    unsigned type = 0;
    VkDeviceSize mebibytes = 0;
    std::string name;
};
struct Instance {
    VK_LOADER_DATA loader{ICD_LOADER_MAGIC};
    std::vector<Adapter> adapters;
};

VkResult create_instance(const VkInstanceCreateInfo*, const VkAllocationCallbacks*, Instance** made) {
    const char* variable = std::getenv("STAND_IN_ADAPTERS");
    std::istringstream lines(variable ? variable : "");
    if (lines.str() == "abort") std::abort();
    while (lines.str() == "hang") pause();
    *made = new Instance;
    for (Adapter next; std::getline(lines >> next.type >> next.mebibytes >> std::ws, next.name);)
        (*made)->adapters.push_back(next);
    return VK_SUCCESS;
}

void destroy_instance(Instance* instance, const VkAllocationCallbacks*) { delete instance; }

VkResult list_adapters(Instance* instance, std::uint32_t* count, Adapter** adapters) {
    const auto all = static_cast<std::uint32_t>(instance->adapters.size());
    *count = adapters ? std::min(*count, all) : all;
    for (std::uint32_t i = 0; adapters && i < *count; ++i) adapters[i] = &instance->adapters[i];
    return VK_SUCCESS;
}

void describe(const Adapter* adapter, VkPhysicalDeviceProperties* properties) {
    *properties = {.apiVersion = VK_API_VERSION_1_0,
                   .deviceType = static_cast<VkPhysicalDeviceType>(adapter->type)};
    adapter->name.copy(properties->deviceName, VK_MAX_PHYSICAL_DEVICE_NAME_SIZE - 1);
}

void measure(const Adapter* adapter, VkPhysicalDeviceMemoryProperties* memory) {
    *memory = {.memoryHeapCount = 3,
               .memoryHeaps = {{VkDeviceSize{64} << 30, 0},
                               {adapter->mebibytes << 20, VK_MEMORY_HEAP_DEVICE_LOCAL_BIT},
                               {adapter->mebibytes << 14, VK_MEMORY_HEAP_DEVICE_LOCAL_BIT}}};
}

VkResult no_extensions(const char*, std::uint32_t* count, void*) {
    *count = 0;
    return VK_SUCCESS;
}
VkResult no_device_extensions(const Adapter*, const char* layer, std::uint32_t* count, void* found) {
    return no_extensions(layer, count, found);
}
void never_called() { std::abort(); }

template <class Function>
PFN_vkVoidFunction any(Function* function) {
    return reinterpret_cast<PFN_vkVoidFunction>(function);
}

}

extern "C" PFN_vkVoidFunction vk_icdGetInstanceProcAddr(VkInstance, const char* name) {
    const std::map<std::string_view, PFN_vkVoidFunction> functions{
        {"vkCreateInstance", any(create_instance)},
        {"vkDestroyInstance", any(destroy_instance)},
        {"vkEnumerateInstanceExtensionProperties", any(no_extensions)},
        {"vkEnumerateDeviceExtensionProperties", any(no_device_extensions)},
        {"vkEnumeratePhysicalDevices", any(list_adapters)},
        {"vkGetPhysicalDeviceProperties", any(describe)},
        {"vkGetPhysicalDeviceMemoryProperties", any(measure)},
        // The loader insists on these
        {"vkCreateDevice", never_called},
        {"vkGetDeviceProcAddr", never_called},
        {"vkGetPhysicalDeviceFeatures", never_called},
        {"vkGetPhysicalDeviceFormatProperties", never_called},
        {"vkGetPhysicalDeviceImageFormatProperties", never_called},
        {"vkGetPhysicalDeviceQueueFamilyProperties", never_called},
        {"vkGetPhysicalDeviceSparseImageFormatProperties", never_called}};
    const auto found = functions.find(name);
    return found == functions.end() ? nullptr : found->second;
}
