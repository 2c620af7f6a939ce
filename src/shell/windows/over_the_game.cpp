#include "shell/windows/over_the_game.h"

#include <dwmapi.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string_view>

namespace shell {
namespace {

constexpr DWORD above_all = WS_EX_TOPMOST | WS_EX_NOACTIVATE | WS_EX_TOOLWINDOW;

void change_style(HWND frame, DWORD bits, bool on) {
    const auto style = static_cast<DWORD>(GetWindowLongPtrW(frame, GWL_EXSTYLE));
    const DWORD wanted = on ? style | bits : style & ~bits;
    if (wanted == style) return;
    SetWindowLongPtrW(frame, GWL_EXSTYLE, static_cast<LONG_PTR>(wanted));
    SetWindowPos(frame, nullptr, 0, 0, 0, 0,
                 SWP_FRAMECHANGED | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// Windows passes clicks on to another program's window only below a layered one. Without attributes it stays
// as see-through as it was; some report that it then does not show at all.
void layered(HWND frame, bool through) { change_style(frame, WS_EX_LAYERED | WS_EX_TRANSPARENT, through); }

// With attributes it certainly shows, but some report that what is clear becomes white.
void layered_and_opaque(HWND frame, bool through) {
    layered(frame, through);
    if (through) SetLayeredWindowAttributes(frame, 0, 255, LWA_ALPHA);
}

// For Wine, which shows no layered window. On Windows the page still takes the clicks.
void only_transparent(HWND frame, bool through) { change_style(frame, WS_EX_TRANSPARENT, through); }

struct Way {
    std::string_view name;
    void (*let_clicks_through)(HWND frame, bool through);
    bool draws_page_itself = false;
};
constexpr std::array<Way, 4> ways{{{"layered", layered},
                                   {"composed", layered, true},
                                   {"opaque", layered_and_opaque},
                                   {"transparent", only_transparent}}};

// The first one, unless somebody tries another.
const Way& chosen_way() {
    static const Way& way = []() -> const Way& {
        const char* name = std::getenv("CORVEX_OVERLAY_CLICKS");
        const auto* found = name ? std::ranges::find(ways, std::string_view(name), &Way::name) : ways.end();
        return found == ways.end() ? ways.front() : *found;
    }();
    return way;
}

}

FrameStyle overlay_style() { return {WS_POPUP, above_all}; }

// A window without a picture of its own is what its page draws, and clear where that draws nothing.
void make_see_through(HWND frame) {
    if (GetWindowLongPtrW(frame, GWL_EXSTYLE) & WS_EX_NOREDIRECTIONBITMAP) return;
    // The blur is that of an empty part of the window; what counts is that the rest becomes see-through.
    const HRGN nowhere = CreateRectRgn(0, 0, -1, -1);
    const DWM_BLURBEHIND blur{.dwFlags = DWM_BB_ENABLE | DWM_BB_BLURREGION,
                              .fEnable = TRUE,
                              .hRgnBlur = nowhere,
                              .fTransitionOnMaximized = FALSE};
    DwmEnableBlurBehindWindow(frame, &blur);
    DeleteObject(nowhere);
}

void let_clicks_through(HWND frame, bool through) { chosen_way().let_clicks_through(frame, through); }

bool draws_page_itself() { return chosen_way().draws_page_itself; }

HWINEVENTHOOK keep_overlays_above() {
    const auto raise = [](HWINEVENTHOOK, DWORD, HWND, LONG, LONG, DWORD, DWORD) {
        HWND lowest = HWND_TOPMOST;  // from top to bottom, each below the one before: they keep their order
        EnumThreadWindows(
            GetCurrentThreadId(),
            [](HWND window, LPARAM above) -> BOOL {
                const auto style = static_cast<DWORD>(GetWindowLongPtrW(window, GWL_EXSTYLE));
                if (!IsWindowVisible(window) || (style & above_all) != above_all) return TRUE;
                HWND& last = *reinterpret_cast<HWND*>(above);
                SetWindowPos(window, last, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
                last = window;
                return TRUE;
            },
            reinterpret_cast<LPARAM>(&lowest));
    };
    return SetWinEventHook(EVENT_SYSTEM_FOREGROUND, EVENT_SYSTEM_FOREGROUND, nullptr, raise, 0, 0,
                           WINEVENT_OUTOFCONTEXT);
}

}
