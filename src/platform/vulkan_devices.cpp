#include "platform/vulkan_devices.h"

#include "base/text.h"

#include <dlfcn.h>

#define VK_NO_PROTOTYPES
#include <vulkan/vulkan_core.h>

#include <memory>

namespace platform {
namespace {

struct Close {
    void operator()(void* library) const { dlclose(library); }
};
using Library = std::unique_ptr<void, Close>;

template <class Function>
Function find(const Library& library, const char* name) {
    return reinterpret_cast<Function>(dlsym(library.get(), name));
}

VulkanDevice described(const VkPhysicalDeviceProperties& device) {
    const std::string_view name(device.deviceName, std::size(device.deviceName));
    return {.name = repair_utf8(name.substr(0, name.find('\0'))),
            .vendor = device.vendorID,
            .type = static_cast<VulkanDevice::Type>(device.deviceType)};
}

}

// Not linked: a machine without a graphics driver may have no Vulkan at all.
Result<std::vector<VulkanDevice>> vulkan_devices() {
    const Library vulkan(dlopen("libvulkan.so.1", RTLD_NOW | RTLD_LOCAL));
    if (!vulkan) return fail("Vulkan loader unavailable, skipping: {}", dlerror());
    const auto create = find<PFN_vkCreateInstance>(vulkan, "vkCreateInstance");
    const auto destroy = find<PFN_vkDestroyInstance>(vulkan, "vkDestroyInstance");
    const auto enumerate = find<PFN_vkEnumeratePhysicalDevices>(vulkan, "vkEnumeratePhysicalDevices");
    const auto describe = find<PFN_vkGetPhysicalDeviceProperties>(vulkan, "vkGetPhysicalDeviceProperties");
    if (!create || !destroy || !enumerate || !describe)
        return fail("Vulkan loader unavailable, skipping: it lacks a function");

    const VkApplicationInfo application{.sType = VK_STRUCTURE_TYPE_APPLICATION_INFO,
                                        .apiVersion = VK_API_VERSION_1_0};
    const VkInstanceCreateInfo wanted{.sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO,
                                      .pApplicationInfo = &application};
    VkInstance instance = nullptr;
    if (const VkResult result = create(&wanted, nullptr, &instance); result != VK_SUCCESS)
        return fail("vkCreateInstance failed, skipping: {}", static_cast<int>(result));

    std::uint32_t count = 0;
    std::vector<VkPhysicalDevice> handles;
    if (enumerate(instance, &count, nullptr) == VK_SUCCESS) handles.resize(count);
    if (enumerate(instance, &count, handles.data()) < 0) count = 0;
    handles.resize(std::min<std::size_t>(count, handles.size()));

    std::vector<VulkanDevice> devices;
    for (VkPhysicalDevice handle : handles) {
        VkPhysicalDeviceProperties properties;
        describe(handle, &properties);
        devices.push_back(described(properties));
    }
    destroy(instance, nullptr);
    return devices;
}

}
