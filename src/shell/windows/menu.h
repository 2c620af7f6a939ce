#pragma once
#include "platform/windows/win32.h"
#include "shell/menu.h"

#include <memory>
#include <vector>

namespace shell {

// A menu as Windows draws it.
class DrawnMenu {
public:
    enum class Kind { popup, bar };

    DrawnMenu(const MenuEntry& menu, Kind kind);
    ~DrawnMenu();
    DrawnMenu(const DrawnMenu&) = delete;
    DrawnMenu& operator=(const DrawnMenu&) = delete;

    [[nodiscard]] HMENU handle() const { return handle_; }
    void pop_up(HWND owner);          // where the pointer is; it waits for the choice
    void choose(std::size_t number);  // as WM_COMMAND has it
    bool press(unsigned key);         // false: no accelerator is that key with those that are held

private:
    void fill(HMENU menu, const MenuEntry& with);

    HMENU handle_;
    std::vector<std::weak_ptr<MenuEntry>> entries_;  // number 1 is the first one
    std::vector<HBITMAP> icons_;
};

}
