#include "shell/windows/monitors.h"

#include <gtest/gtest.h>

#include <array>

namespace shell {
namespace {

// A laptop at 150 %, with a large monitor on its right and an old one on its left
const std::array<Monitor, 3> desk{
    {{.name = "laptop", .position = {0, 0}, .size = {1920, 1200}, .scale_factor = 1.5},
     {.name = "large", .position = {2880, -200}, .size = {2560, 1440}, .scale_factor = 1},
     {.name = "old", .position = {-1600, 0}, .size = {1280, 720}, .scale_factor = 1.25}}};

TEST(Monitors, every_pixel_has_a_point_of_its_own_and_back) {
    for (const POINT pixel :
         {POINT{0, 0}, {2879, 1799}, {2880, 0}, {5439, 1239}, {-1600, 10}, {-1, 899}, {-1601, 5}}) {
        const POINT again = pixel_at(point_at(pixel, desk), desk);
        EXPECT_EQ(again.x, pixel.x);
        EXPECT_EQ(again.y, pixel.y) << pixel.x;
    }
    EXPECT_EQ(point_at({1500, 300}, desk), (Point{1000, 200}));
    EXPECT_EQ(point_at({3000, 300}, desk), (Point{3000, 300}));
}

TEST(Monitors, a_corner_that_is_dragged_over_an_edge_goes_on) {
    // Held 20 points from its corner, at the first pixel of the large monitor
    EXPECT_EQ(pixel_at({2880 - 20, 0}, desk).x, 2860);
}

}
}
