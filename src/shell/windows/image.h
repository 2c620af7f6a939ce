#pragma once
#include "platform/windows/win32.h"
#include "shell/image.h"

namespace shell {

// Pictures of that size in the system's own form, which belong to the caller. Null: it has no room left.
[[nodiscard]] HBITMAP bitmap(const Image& image, int width, int height);
[[nodiscard]] HICON icon(const Image& image, int width, int height);

}
