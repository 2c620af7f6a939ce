#include "platform/graphics_cards.h"

#include "platform/windows/com.h"

#include <dxgi.h>

namespace platform {

std::vector<VulkanDevice> graphics_cards() {
    constexpr UINT microsoft = 0x1414;  // its adapter is software
    IDXGIFactory1* made = nullptr;
    if (FAILED(CreateDXGIFactory1(IID_IDXGIFactory1, reinterpret_cast<void**>(&made)))) return {};
    const ComObject<IDXGIFactory1> factory(made);
    std::vector<VulkanDevice> cards;
    IDXGIAdapter1* next = nullptr;
    for (UINT i = 0; SUCCEEDED(factory->EnumAdapters1(i, &next)); ++i) {
        const ComObject<IDXGIAdapter1> adapter(next);
        DXGI_ADAPTER_DESC1 about{};
        if (FAILED(adapter->GetDesc1(&about)) || about.VendorId == microsoft
            || about.DedicatedVideoMemory == 0)
            continue;
        const std::wstring_view name(about.Description, std::size(about.Description));
        cards.push_back({.name = narrow(name.substr(0, name.find(L'\0'))),
                         .vendor = about.VendorId,
                         .local_memory = about.DedicatedVideoMemory});
    }
    return cards;
}

}
