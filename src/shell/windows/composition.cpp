#include "shell/windows/composition.h"

#include <windowsx.h>

namespace shell {

ComPtr<ICoreWebView2Controller> Composition::take(ICoreWebView2CompositionController* made) {
    ComPtr<ICoreWebView2Controller> controller;
    const bool stands =
        SUCCEEDED(DCompositionCreateDevice2(nullptr, IID_PPV_ARGS(&device_)))
        && SUCCEEDED(device_->CreateTargetForHwnd(window_, TRUE, &target_))
        && SUCCEEDED(device_->CreateVisual(&picture_)) && SUCCEEDED(target_->SetRoot(picture_.Get()))
        && SUCCEEDED(made->put_RootVisualTarget(picture_.Get())) && SUCCEEDED(device_->Commit());
    if (!stands || FAILED(made->QueryInterface(IID_PPV_ARGS(&controller)))) return nullptr;
    page_ = made;
    return controller;
}

bool Composition::pass_on(UINT message, WPARAM keys, LPARAM place) const {
    if (!page_ || message < WM_MOUSEFIRST || message > WM_MOUSELAST) return false;
    // A drag goes on outside of the window.
    if (message == WM_LBUTTONDOWN) SetCapture(window_);
    if (message == WM_LBUTTONUP) ReleaseCapture();
    const bool wheel = message == WM_MOUSEWHEEL || message == WM_MOUSEHWHEEL;
    POINT pixel{GET_X_LPARAM(place), GET_Y_LPARAM(place)};
    if (wheel) ScreenToClient(window_, &pixel);
    // The web view counts kinds and keys as Windows does.
    page_->SendMouseInput(static_cast<COREWEBVIEW2_MOUSE_EVENT_KIND>(message),
                          static_cast<COREWEBVIEW2_MOUSE_EVENT_VIRTUAL_KEYS>(GET_KEYSTATE_WPARAM(keys)),
                          wheel ? static_cast<UINT32>(GET_WHEEL_DELTA_WPARAM(keys)) : 0, pixel);
    return true;
}

}
