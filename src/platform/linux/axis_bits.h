#pragma once
#include "platform/wheel_axes.h"

#include <string_view>

namespace platform {

// From the kernel's list of a device's axes, "30707". None unless it names wheel, gas and brake.
[[nodiscard]] std::optional<WheelAxes> wheel_axes(std::string_view axis_bits);

}
