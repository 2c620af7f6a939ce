#pragma once
#include "shell/image.h"
#include "shell/linux/gobject.h"
#include "shell/linux/toolkit.h"

namespace shell {

[[nodiscard]] Owned<GdkPixbuf> pixbuf(const Image& image);

}
