/*
 * Checks the failsafe that shows the main window when its page has not done so in time. Two of
 * them are set, for 1 s and 2 s, and the loop is turned for 2.5 s so that both come due: the first
 * shows the window, the second has to find it visible and stay silent.
 */
#include "commands/main_window.h"

#include "app/test_windows.h"
#include "base/log.h"
#include "settings/settings_store.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace app {
namespace {

TEST(MainWindow, of_a_page_that_never_asks_for_it_appears_all_the_same) {
    const LogCapture log;
    platform::SystemSecretStore secrets("test", fs::temp_directory_path() / "secrets");
    const SystemClock clock;
    settings::SettingsStore settings(fs::temp_directory_path() / "settings.toml", secrets, clock);
    // The window is opened without a position, so the one expected below can only come from these
    // settings.
    ASSERT_TRUE(settings.change([](settings::Config& config) {
        config.ui.main_window_x = 200;
        config.ui.main_window_y = 100;
    }));
    shell::Shell& windows = test_windows();
    const shell::Window& main = windows.open({.label = "main", .size = {300, 200}});
    EXPECT_FALSE(main.visible());
    commands::show_main_window_anyway(windows, settings, 1s);
    commands::show_main_window_anyway(windows, settings, 2s);  // it is there by then
    turn_the_loop_for(windows, 2500ms);
    EXPECT_TRUE(main.visible());
    EXPECT_EQ(main.position(), (shell::Point{200, 100}));
    EXPECT_TRUE(log.has("[STARTUP] Failsafe: showing window after 1s timeout"));
    EXPECT_EQ(log.count("Failsafe"), 1U);
}

}
}
