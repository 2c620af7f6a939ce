#include "shell/driven_shell.h"
#include "shell/packed_pages.h"

#include <gtest/gtest.h>
#include <windows.h>

namespace shell {
namespace {

TEST(InSight, a_window_whose_place_is_from_a_larger_screen_is_pulled_in_and_an_overlay_is_not) {
    DrivenShell& shell = DrivenShell::the(packed::shell_pages);
    const Size screen = monitors().front().size;
    const Point stored{screen.width - 100, screen.height - 50};
    const auto is_whole = [&](const Window& window) {
        const auto [x, y] = window.position();
        const auto [width, height] = window.outer_size();
        return x >= 0 && y >= 0 && x + width <= screen.width && y + height <= screen.height;
    };
    EXPECT_TRUE(is_whole(shell.open({.label = "editor", .position = stored})));
    Window& main = shell.open({.label = "main"});
    main.move_to(stored);
    EXPECT_TRUE(is_whole(main));
    main.move_to({20, 30});
    EXPECT_EQ(main.position(), (Point{20, 30}));
    const Window& overlay =
        shell.open({.label = "overlay", .kind = WindowSettings::Kind::overlay, .position = stored});
    EXPECT_EQ(overlay.position(), stored);
    for (const char* label : {"editor", "main", "overlay"}) shell.close(label);
}

TEST(InSight, a_window_at_the_edge_counts_although_its_frame_begins_outside) {
    EXPECT_TRUE(is_in_sight({-7, 0}));
    EXPECT_FALSE(is_in_sight({-7, monitors().front().size.height}));
}

}
}
