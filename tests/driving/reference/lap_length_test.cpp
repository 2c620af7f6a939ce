#include "driving/reference/lap_length.h"

#include <gtest/gtest.h>

namespace driving {
namespace {

struct LapLengths : testing::Test {
    LapLength length;
    double now = 0;

    void at(double metres, std::optional<double> fraction = {}) {
        now += 0.5;
        length.observe({.time_s = now, .distance_m = metres, .speed_kmh = 180},
                       fraction ? std::optional(static_cast<float>(*fraction)) : std::nullopt);
    }
    // Frames of a game that believes in laps of such lengths
    void drive(std::initializer_list<double> lengths, double from = 0.1) {
        for (const double metres : lengths) {
            at(metres * from, from);
            from += 0.01;
        }
    }
};

TEST_F(LapLengths, five_frames_that_agree_tell_it) {
    drive({4000, 4000.4, 4000.8, 4000.2});
    EXPECT_EQ(length.metres({}), 0);
    drive({4000}, 0.3);
    EXPECT_NEAR(length.metres({}), 4000.4, 0.1);
    length = {};
    drive({4000, 4000, 4000, 4000, 4001.5});
    drive({4000, 4000, 4000, 4000, 4000}, 0.95);
    EXPECT_EQ(length.metres({}), 0);
}

TEST_F(LapLengths, the_known_one_gives_way_when_the_game_drives_another) {
    drive({4000, 4000, 4000, 4000, 4000});
    EXPECT_EQ(length.metres(4007.F), 4007);
    EXPECT_NEAR(length.metres(4060.F), 4000, 0.1);
}

TEST_F(LapLengths, a_game_without_fractions_tells_it_at_the_line) {
    at(3980);
    at(5);
    EXPECT_DOUBLE_EQ(length.metres({}), 4000);
    at(2000);
    at(5);  // carried back to the pits
    EXPECT_DOUBLE_EQ(length.metres({}), 4000);
}

TEST_F(LapLengths, the_way_from_the_grid_to_the_line_is_no_part_of_it) {
    for (int race = 0; race < 2; ++race) {
        length.observe({.time_s = now += 0.5, .distance_m = 0, .speed_kmh = 0}, {});
        at(4040);
        at(5);
        EXPECT_DOUBLE_EQ(length.metres({}), race == 0 ? 4060 : 4000);
        at(3980);
        at(5);
        EXPECT_DOUBLE_EQ(length.metres({}), 4000);
        at(1000);
    }
}

}
}
