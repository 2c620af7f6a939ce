#include "platform/linux/axis_bits.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(WheelAxes, a_wheel_is_one_whose_axes_the_kernel_names) {
    EXPECT_EQ(wheel_axes("30700\n"), (WheelAxes{.throttle = 1, .brake = 2}));
    EXPECT_EQ(wheel_axes("1 30705\n"), (WheelAxes{.throttle = 3, .brake = 4, .clutch = 0, .handbrake = 1}));
    for (const char* other : {"30627\n" /* a gamepad: gas and brake, no wheel */, "30027\n", "", "x"})
        EXPECT_EQ(wheel_axes(other), std::nullopt) << other;
}

}
}
