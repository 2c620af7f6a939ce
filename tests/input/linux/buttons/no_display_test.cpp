#include "base/log.h"
#include "input/buttons/input_processor.h"
#include "input/buttons/monitors.h"
#include "settings/temporary_settings.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace input {
namespace {

struct NoDisplay : testing::Test, settings::TemporarySettings {};

TEST_F(NoDisplay, the_keyboard_monitor_says_so_and_ends) {
    const LogCapture log;
    const auto store = start();
    InputProcessor processor{*store, [](const Fired&) {}};
    unsetenv("DISPLAY");
    start_keyboard_monitor(processor).join();
    EXPECT_TRUE(log.has("[INPUT] Keys cannot be watched: no connection to the display"));
}

}
}
