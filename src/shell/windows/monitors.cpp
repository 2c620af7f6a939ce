#include "shell/windows/monitors.h"

#include "platform/windows/win32.h"

#include <shellscalingapi.h>

#include <algorithm>
#include <cmath>

namespace shell {
namespace {

struct Screen {
    RECT pixels, free;
    bool primary;
    double scale;
    std::string name;

    [[nodiscard]] Monitor in_points() const {
        return {.name = name,
                .position = {double(pixels.left), double(pixels.top)},
                .size = {(pixels.right - pixels.left) / scale, (pixels.bottom - pixels.top) / scale},
                .scale_factor = scale};
    }
};

Screen screen(HMONITOR monitor) {
    MONITORINFOEXW told{};
    told.cbSize = sizeof told;
    GetMonitorInfoW(monitor, &told);
    UINT dots = USER_DEFAULT_SCREEN_DPI, same = 0;
    GetDpiForMonitor(monitor, MDT_EFFECTIVE_DPI, &dots, &same);
    return {.pixels = told.rcMonitor,
            .free = told.rcWork,
            .primary = (told.dwFlags & MONITORINFOF_PRIMARY) != 0,
            .scale = double(dots) / USER_DEFAULT_SCREEN_DPI,
            .name = platform::narrow(told.szDevice)};  // "\\.\DISPLAY1"
}

Screen screen_at(POINT pixel) { return screen(MonitorFromPoint(pixel, MONITOR_DEFAULTTONEAREST)); }

std::vector<Screen> screens() {
    std::vector<Screen> all;
    EnumDisplayMonitors(
        nullptr, nullptr,
        [](HMONITOR monitor, HDC, RECT*, LPARAM list) -> BOOL {
            reinterpret_cast<std::vector<Screen>*>(list)->push_back(screen(monitor));
            return TRUE;
        },
        reinterpret_cast<LPARAM>(&all));
    std::ranges::stable_partition(all, &Screen::primary);
    return all;
}

double distance(Point point, const Monitor& monitor) {
    const auto outside = [](double at, double from, double length) {
        return std::max({from - at, at - (from + length), 0.0});
    };
    return std::hypot(outside(point.x, monitor.position.x, monitor.size.width),
                      outside(point.y, monitor.position.y, monitor.size.height));
}

}

std::vector<Monitor> monitors() {
    std::vector<Monitor> all;
    for (const Screen& screen : screens()) all.push_back(screen.in_points());
    return all;
}

POINT pixel_at(Point point) {
    const std::vector<Monitor> all = monitors();
    const auto nearest =
        std::ranges::min_element(all, {}, [&](const Monitor& monitor) { return distance(point, monitor); });
    if (nearest == all.end()) return {};
    const auto pixel = [scale = nearest->scale_factor](double at, double from) {
        return std::lround(from + (at - from) * scale);
    };
    return {pixel(point.x, nearest->position.x), pixel(point.y, nearest->position.y)};
}

Point point_at(POINT pixel) {
    const auto [pixels, free, primary, scale, name] = screen_at(pixel);
    return {pixels.left + (pixel.x - pixels.left) / scale, pixels.top + (pixel.y - pixels.top) / scale};
}

double scale_at(POINT pixel) { return screen_at(pixel).scale; }

Size room_at(POINT pixel) {
    const Screen screen = screen_at(pixel);
    return {(screen.free.right - screen.free.left) / screen.scale,
            (screen.free.bottom - screen.free.top) / screen.scale};
}

Point pointer_position() {
    POINT pixel{};
    GetCursorPos(&pixel);
    return point_at(pixel);
}

}
