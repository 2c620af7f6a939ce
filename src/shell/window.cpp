#include "shell/window.h"

namespace shell {

Window::Window(const WindowSettings& settings, Hear hear)
    : label_(settings.label),
      title_(settings.title),
      page_(settings.label,
            [this, hear = std::move(hear)](PageMessage message) { hear(*this, std::move(message)); }) {}

std::optional<Monitor> monitor_at(Point point) {
    for (const Monitor& monitor : monitors())
        if (point.x >= monitor.position.x && point.x < monitor.position.x + monitor.size.width
            && point.y >= monitor.position.y && point.y < monitor.position.y + monitor.size.height)
            return monitor;
    return std::nullopt;
}

}
