#pragma once
#include "shell/windows/com_object.h"

#include <WebView2.h>
#include <dcomp.h>

namespace shell {

// Lets a window draw its page itself, in place of the windows that a web view otherwise puts into it. So
// nothing of another program lies in the window, neither opaque nor in the way of clicks.
class Composition {
public:
    explicit Composition(HWND window) : window_(window) {}

    // Null: this Windows cannot do it.
    [[nodiscard]] ComPtr<ICoreWebView2Controller> take(ICoreWebView2CompositionController* made);
    // What the mouse does in the window, which the page would not notice. False: this message is nothing of
    // that.
    bool pass_on(UINT message, WPARAM keys, LPARAM place) const;

private:
    HWND window_;
    ComPtr<IDCompositionDevice> device_;
    ComPtr<IDCompositionTarget> target_;
    ComPtr<IDCompositionVisual> picture_;
    ComPtr<ICoreWebView2CompositionController> page_;
};

}
