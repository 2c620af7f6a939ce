#pragma once
#include "base/result.h"

#include <string>
#include <string_view>

namespace shell {

struct Image {
    int width = 0, height = 0;
    std::string rgba;  // four bytes a pixel, not multiplied with each other, rows from top to bottom
};

// PNG, JPEG, and whatever else the system reads.
[[nodiscard]] Result<Image> read_image(std::string_view file);

}
