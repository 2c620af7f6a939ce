#include "shell/tray_icon.h"

#include "shell/windows/image.h"
#include "shell/windows/menu.h"

#include <shellapi.h>

#include <algorithm>

namespace shell {
namespace {

constexpr UINT told_by_icon = WM_APP;

// Windows tells a window what happens to the icon; this one is never shown.
class NotifyIcon : public TrayIcon {
public:
    NotifyIcon() {
        window_ = CreateWindowExW(WS_EX_TOOLWINDOW, L"STATIC", L"", WS_POPUP, 0, 0, 0, 0, nullptr, nullptr,
                                  nullptr, nullptr);
        SetWindowLongPtrW(window_, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
        SetWindowLongPtrW(window_, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(handle));
    }
    ~NotifyIcon() override {
        tell(NIM_DELETE);
        DestroyWindow(window_);
        DestroyIcon(picture_);
    }

    void show(const TrayLook& look) override {
        look_ = look;
        DestroyIcon(picture_);
        picture_ = look.icon ? icon(*look.icon, GetSystemMetrics(SM_CXSMICON), GetSystemMetrics(SM_CYSMICON))
                             : nullptr;
        if (!look.visible) return tell(NIM_DELETE);
        tell(NIM_ADD);  // refused where it stands already
        tell(NIM_MODIFY);
    }

private:
    static LRESULT CALLBACK handle(HWND window, UINT message, WPARAM first, LPARAM second) {
        static const UINT taskbar_is_new = RegisterWindowMessageW(L"TaskbarCreated");
        auto* self = reinterpret_cast<NotifyIcon*>(GetWindowLongPtrW(window, GWLP_USERDATA));
        if (message == taskbar_is_new && self->look_.visible) self->tell(NIM_ADD);
        if (message == told_by_icon && second == WM_LBUTTONUP) self->click();
        if (message == told_by_icon && second == WM_RBUTTONUP) self->open_menu();
        return DefWindowProcW(window, message, first, second);
    }

    void tell(DWORD what) const {
        NOTIFYICONDATAW icon{};
        icon.cbSize = sizeof icon;
        icon.hWnd = window_;
        icon.uFlags = NIF_MESSAGE | NIF_ICON | NIF_TIP;
        icon.uCallbackMessage = told_by_icon;
        icon.hIcon = picture_;
        const std::wstring text = platform::wide(look_.tooltip.empty() ? look_.title : look_.tooltip);
        text.copy(icon.szTip, std::size(icon.szTip) - 1);  // what is longer is cut
        Shell_NotifyIconW(what, &icon);
    }
    void click() const {
        if (look_.menu && look_.menu_on_left_click) return open_menu();
        if (look_.clicked) look_.clicked();
    }
    void open_menu() const {
        if (look_.menu) DrawnMenu(*look_.menu, DrawnMenu::Kind::popup).pop_up(window_);
    }

    HWND window_;
    HICON picture_ = nullptr;
    TrayLook look_;
};

}

std::unique_ptr<TrayIcon> TrayIcon::create() { return std::make_unique<NotifyIcon>(); }

}
