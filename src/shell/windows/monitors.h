#pragma once
#include "shell/window.h"

#include <windows.h>

#include <span>

// Windows counts pixels, and lets every monitor have a scale of its own. We count points: a monitor begins at
// the same numbers in both, and from there on each of its points is `scale` pixels wide. Since no scale is
// below 1, no two monitors have a point in common, so that a stored position names one place for ever.
namespace shell {

[[nodiscard]] POINT pixel_at(Point point, std::span<const Monitor> monitors);
[[nodiscard]] Point point_at(POINT pixel, std::span<const Monitor> monitors);
[[nodiscard]] inline POINT pixel_at(Point point) { return pixel_at(point, monitors()); }
[[nodiscard]] inline Point point_at(POINT pixel) { return point_at(pixel, monitors()); }
// What the taskbar leaves free of the monitor, in pixels
[[nodiscard]] RECT room_at(POINT pixel);

}
