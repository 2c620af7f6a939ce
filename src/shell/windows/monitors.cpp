#include "shell/windows/monitors.h"

#include "platform/windows/win32.h"

#include <shellscalingapi.h>

#include <algorithm>
#include <cmath>
#include <functional>

namespace shell {
namespace {

// Settings remember a screen by its name. "\\.\DISPLAY1" is only a number, which may be another one after a
// restart or with a new driver. Its plug lasts: the middle of
// "\\?\DISPLAY#GSM5B08#5&2a3b4c5d&0&UID4352#{...}".
std::string lasting_name(const wchar_t* device) {
    DISPLAY_DEVICEW screen{};
    screen.cb = sizeof screen;
    for (DWORD n = 0; EnumDisplayDevicesW(device, n, &screen, EDD_GET_DEVICE_INTERFACE_NAME); ++n) {
        const std::string path = platform::narrow(screen.DeviceID);
        const std::size_t from = path.find('#') + 1, to = path.rfind('#');
        if (screen.StateFlags & DISPLAY_DEVICE_ACTIVE && from > 0 && from < to)
            return path.substr(from, to - from);
    }
    return platform::narrow(device);
}

BOOL CALLBACK add_monitor(HMONITOR handle, HDC, RECT*, LPARAM list) {
    auto& all = *reinterpret_cast<std::vector<Monitor>*>(list);
    MONITORINFOEXW told{};
    told.cbSize = sizeof told;
    GetMonitorInfoW(handle, &told);
    UINT dots = USER_DEFAULT_SCREEN_DPI, same = 0;
    GetDpiForMonitor(handle, MDT_EFFECTIVE_DPI, &dots, &same);
    const double scale = double(dots) / USER_DEFAULT_SCREEN_DPI;
    const RECT& pixels = told.rcMonitor;
    all.insert(told.dwFlags & MONITORINFOF_PRIMARY ? all.begin() : all.end(),
               {.name = lasting_name(told.szDevice),
                .position = {double(pixels.left), double(pixels.top)},
                .size = {(pixels.right - pixels.left) / scale, (pixels.bottom - pixels.top) / scale},
                .scale_factor = scale});
    return TRUE;
}

// That holds the place, or lies next to it. `wide` is how wide each of its points is there.
template <class Width>
const Monitor* monitor_near(double x, double y, std::span<const Monitor> monitors, Width wide) {
    const auto distance = [&](const Monitor& monitor) {
        const auto outside = [](double at, double from, double length) {
            return std::max({from - at, at - (from + length), 0.0});
        };
        return std::hypot(outside(x, monitor.position.x, monitor.size.width * wide(monitor)),
                          outside(y, monitor.position.y, monitor.size.height * wide(monitor)));
    };
    const auto nearest = std::ranges::min_element(monitors, {}, distance);
    return nearest == monitors.end() ? nullptr : &*nearest;
}

}

std::vector<Monitor> monitors() {
    std::vector<Monitor> all;
    EnumDisplayMonitors(nullptr, nullptr, add_monitor, reinterpret_cast<LPARAM>(&all));
    return all;
}

POINT pixel_at(Point point, std::span<const Monitor> monitors) {
    const Monitor* monitor = monitor_near(point.x, point.y, monitors, [](const Monitor&) { return 1.0; });
    if (!monitor) return {};
    const auto pixel = [scale = monitor->scale_factor](double at, double from) {
        return std::lround(from + (at - from) * scale);
    };
    return {pixel(point.x, monitor->position.x), pixel(point.y, monitor->position.y)};
}

Point point_at(POINT pixel, std::span<const Monitor> monitors) {
    const Monitor* monitor = monitor_near(pixel.x, pixel.y, monitors, std::mem_fn(&Monitor::scale_factor));
    if (!monitor) return {};
    const auto& [x, y] = monitor->position;
    return {x + (pixel.x - x) / monitor->scale_factor, y + (pixel.y - y) / monitor->scale_factor};
}

RECT room_at(POINT pixel) {
    MONITORINFO told{};
    told.cbSize = sizeof told;
    GetMonitorInfoW(MonitorFromPoint(pixel, MONITOR_DEFAULTTONEAREST), &told);
    return told.rcWork;
}

Point pointer_position() {
    POINT pixel{};
    GetCursorPos(&pixel);
    return point_at(pixel);
}

}
