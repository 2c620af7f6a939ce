#pragma once
#include "shell/menu.h"

#include <functional>
#include <memory>
#include <string>

namespace shell {

// What a tray icon looks like, and does.
struct TrayLook {
    std::string title, tooltip;
    std::shared_ptr<const Image> icon;
    std::shared_ptr<MenuEntry> menu;
    bool menu_on_left_click = true, visible = true;
    std::function<void()> clicked;  // with the left button, unless that opens the menu
};

// Beside the clock, where the desktop has a place for it, for as long as this lives.
class TrayIcon {
public:
    static std::unique_ptr<TrayIcon> create();
    virtual ~TrayIcon() = default;
    virtual void show(const TrayLook& look) = 0;
};

}
