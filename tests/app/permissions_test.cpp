/*
 * Checks by window label who may read and listen, move a window, or end the program and open
 * links.
 */
#include "app/permissions.h"

#include <gtest/gtest.h>

namespace app {
namespace {

TEST(Permissions, each_window_may_do_what_it_is_for) {
    struct Case {
        std::string_view window;
        bool reads, moves_itself, ends_the_program;
    };
    // The later labels miss a known one by an underscore, a capital or a digit: a label has to
    // match exactly, and a familiar beginning earns no rights.
    for (const auto& [window, reads, moves_itself, ends_the_program] :
         {Case{"main", true, false, true},
          {"layout-editor", true, true, false},
          {"overlay-fuel", true, true, false},
          {"overlay-pit-weather", true, true, false},
          {"overlay-pit_weather", false, false, false},
          {"overlay-Fuel", false, false, false},
          {"overlay-fuel2", false, false, false},
          {"", false, false, false}}) {
        EXPECT_EQ(may_call("windows.outer_position", window), reads) << window;
        EXPECT_EQ(may_call("events.listen", window), reads) << window;
        EXPECT_EQ(may_call("windows.set_position", window), moves_itself) << window;
        EXPECT_EQ(may_call("process.exit", window), ends_the_program) << window;
        EXPECT_EQ(may_call("opener.open_url", window), ends_the_program) << window;
        // Refused to each of these windows, even to the main one, which may end the program.
        EXPECT_FALSE(may_call("windows.close", window)) << window;
    }
}

}
}
