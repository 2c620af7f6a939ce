#include "base/log.h"
#include "loop/cockpit.h"
#include "simulator/mishaps.h"

#include <gtest/gtest.h>

namespace {

// It costs more time than anything else on the lap, and the driver brakes and accelerates where he never
// does.
TEST(Spin, is_taken_for_no_corner_no_braking_point_and_no_lack_of_rhythm) {
    const LogCapture log;
    LockStep game("ams2", practice(9, 4, {.scatter = 1.5}));
    const simulator::Mishaps drive(game.drive, {{640, 8, "spin"}, {1090, 8, "spin"}});
    game.moment_at = [&](double time) { return drive.at(time); };
    bool is_noticed = false;
    for (const Cockpit::Line& line : Cockpit(6).replay(game)) {
        is_noticed |= line.is("mistake_recovery");
        EXPECT_FALSE(line.is("differential") || line.is("consistency")) << line.text;
        EXPECT_NE(line.cause(), "loop.action.brake_later") << line.text;
    }
    EXPECT_TRUE(is_noticed);
}

}
