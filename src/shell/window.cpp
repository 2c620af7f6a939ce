#include "shell/window.h"

namespace shell {

Window::Window(const WindowSettings& settings, Hear hear)
    : label_(settings.label),
      title_(settings.title),
      page_(settings.label,
            [this, hear = std::move(hear)](PageMessage message) { hear(*this, std::move(message)); }) {}

void Window::set_menu_bar(const std::shared_ptr<MenuEntry>& menu) {
    menu_bar_ = menu;
    has_menu_bar_ = true;
    refresh_menu_bar();
}

void Window::refresh_menu_bar() {
    if (!has_menu_bar_) return;
    const auto menu = menu_bar_.lock();
    has_menu_bar_ = menu != nullptr;
    draw_menu_bar(menu.get());
}

void Window::page_left() {
    page_.page_left();
    objects_.close_all();
    refresh_menu_bar();
}

std::optional<Monitor> monitor_at(Point point) {
    for (const Monitor& monitor : monitors())
        if (point.x >= monitor.position.x && point.x < monitor.position.x + monitor.size.width
            && point.y >= monitor.position.y && point.y < monitor.position.y + monitor.size.height)
            return monitor;
    return std::nullopt;
}

bool is_in_sight(Point corner) {
    constexpr double frame = 16;
    return monitor_at({corner.x + frame, corner.y + frame}).has_value();
}

}
