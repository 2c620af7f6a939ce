#include "shell/message_box.h"

#include <gtest/gtest.h>
#include <windows.h>

#include <thread>

namespace shell {
namespace {

TEST(ErrorBox, stays_until_the_user_closes_it_also_where_the_loop_is_told_to_end) {
    constexpr const wchar_t* caption = L"Größe";
    bool has_stayed = false;
    std::jthread user([&] {
        HWND box = nullptr;
        for (int tries = 0; !box && tries < 1000; ++tries) {
            Sleep(10);
            box = FindWindowW(nullptr, caption);
        }
        Sleep(3000);  // longer than it takes Wine to come to the loop of the box
        has_stayed = IsWindow(box);
        PostMessageW(box, WM_CLOSE, 0, 0);
    });
    SetTimer(nullptr, 0, 100, [](HWND, UINT, UINT_PTR timer, DWORD) {
        KillTimer(nullptr, timer);
        PostQuitMessage(0);
    });
    show_error_box("Größe", "It does not start");
    user.join();
    EXPECT_TRUE(has_stayed);
    MSG message;
    while (GetMessageW(&message, nullptr, 0, 0) > 0) DispatchMessageW(&message);  // it still ends
}

}
}
