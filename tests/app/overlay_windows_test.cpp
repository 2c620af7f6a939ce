/*
 * Checks that overlay windows are put back on a screen when their monitor has gone, while other
 * windows stay. Four windows open at the same place; then the fuel overlay's settings name a
 * monitor that is not in the list, and the windows are re-homed.
 */
#include "app/test_windows.h"
#include "base/log.h"
#include "overlays/windows.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace app {
namespace {

TEST(OverlayWindows, come_back_from_a_monitor_that_went) {
    const LogCapture log;
    shell::Shell& windows = test_windows();
    const auto open = [&](const char* label) -> const shell::Window& {
        shell::Window& window = windows.open({.label = label,
                                              .kind = shell::WindowSettings::Kind::overlay,
                                              .size = {200, 100},
                                              .position = shell::Point{700, 500}});
        window.show();
        return window;
    };
    const shell::Window &fuel = open("overlay-fuel"), &pit = open("overlay-pit-weather"),
                        &editor = open("layout-editor"), &unknown = open("overlay-unknown");
    turn_the_loop_for(windows, 300ms);

    settings::OverlaysConfig overlays = settings::built_in_overlays();
    *overlays.find("fuel") = {.x = 3000, .y = 20, .monitor = "fp:gone"};
    overlays::rehome_overlay_windows(windows, overlays, overlays::known_monitors({{.size = {1920, 1080}}}));
    turn_the_loop_for(windows, 300ms);
    // 3000 lies beyond the 1920 pixels of the screen, so x is drawn in to 1920 - 50, while 20 fits
    // and is kept.
    EXPECT_EQ(fuel.position(), (shell::Point{1870, 20}));
    // (1920 - 200) / 2 = 860 and (1080 - 100) / 2 = 490.
    EXPECT_EQ(pit.position(), (shell::Point{860, 490})) << "in the middle";
    // The editor was opened with the overlay kind too, so the kind alone does not get a window
    // moved.
    for (const shell::Window* stays : {&editor, &unknown})
        EXPECT_EQ(stays->position(), (shell::Point{700, 500}));
    EXPECT_TRUE(log.has("[MONITOR_POLL] Failed to re-home 'overlay-unknown': it has no settings"));
}

}
}
