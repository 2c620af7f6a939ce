#pragma once
#include "base/contain.h"
#include "platform/windows/win32.h"

#include <objbase.h>
#include <wrl/client.h>

#include <atomic>
#include <string_view>
#include <utility>

namespace shell {

using Microsoft::WRL::ComPtr;

// What the web view gets of ours: it counts who holds it, and goes with the last one.
template <class Interface>
class ComObject : public Interface {
public:
    HRESULT QueryInterface(REFIID name, void** found) override {
        const bool known = name == __uuidof(IUnknown) || name == __uuidof(Interface);
        *found = known ? this : nullptr;
        if (known) AddRef();
        return known ? S_OK : E_NOINTERFACE;
    }
    ULONG AddRef() override { return ++references_; }
    ULONG Release() override {
        const ULONG left = --references_;
        if (!left) delete this;
        return left;
    }

protected:
    ComObject() = default;
    virtual ~ComObject() = default;

private:
    std::atomic<ULONG> references_ = 0;
};

template <class Interface, class Work, class Signature = decltype(&Interface::Invoke)>
class Callback;
template <class Interface, class Work, class... Parameters>
class Callback<Interface, Work, HRESULT (Interface::*)(Parameters...)> final : public ComObject<Interface> {
public:
    explicit Callback(Work work) : work_(std::move(work)) {}
    HRESULT Invoke(Parameters... parameters) override {
        contain("web view", [&] { work_(parameters...); });
        return S_OK;
    }

private:
    Work work_;
};

// A function as one of the many interfaces by which the web view calls back:
//
//     view->add_NavigationStarting(
//         callback<ICoreWebView2NavigationStartingEventHandler>([](auto* view, auto* event) { ... }).Get(),
//         &token);
template <class Interface, class Work>
ComPtr<Interface> callback(Work work) {
    return new Callback<Interface, Work>(std::move(work));
}

// A text that the system or the web view has made, which get(&text) asks for
template <class Get>
std::string text_from(Get get) {
    LPWSTR text = nullptr;
    get(&text);
    const std::string copy = platform::narrow(text ? text : L"");
    CoTaskMemFree(text);
    return copy;
}

}
