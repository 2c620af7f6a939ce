/*
 * Leaves one corner lap after lap at chosen speeds and checks when a slow exit counts as a
 * weakness. leave_at sets the exit speed of the shared pass, asks the analysis about it and then
 * closes the lap, after which the weakness may be written down.
 */
#include "driving/analyses/corners/corner_exit.h"

#include "driving/tick_maker.h"

using namespace driving;

namespace {

// On each lap the same corner
struct CornerExits : testing::Test, TickMaker {
    CornerExit& exits = analyses.get<CornerExit>();
    const LapResult at_pace{.driven = {.lap_time = 90}, .pace = 90, .is_clean = true};
    CornerPass pass{.corner = {.corner_number = 1}, .row = {.corner_number = 1}, .lap_valid = true};

    CornerExits() {
        tick.corner = &pass;
        tick.lap = &at_pace;
    }
    void leave_at(float speed) {
        pass.row.exit_speed = speed;
        ask(exits);
        exits.lap_done(tick);
    }
};

TEST_F(CornerExits, that_is_slow_on_lap_after_lap_is_a_weakness) {
    auto& weaknesses = analyses.get<Weaknesses>();
    for (const float speed : {100.0F, 100.0F, 100.0F, 97.0F, 97.0F, 97.0F, 97.0F}) {
        EXPECT_TRUE(weaknesses.worst(track.key, std::nullopt).empty());
        leave_at(speed);
    }
    ask(exits);
    EXPECT_EQ(weaknesses.worst(track.key, std::nullopt).at(0).places[0], "Turn 1");
}

TEST_F(CornerExits, in_the_rain_is_held_against_others_in_the_rain) {
    const auto struggles_at = [&](float speed) {
        leave_at(speed);
        // Emptying the writes here lets a lap answer for itself alone.
        return !std::exchange(writes, {}).is_empty();
    };
    for (int lap = 0; lap < 4; ++lap) EXPECT_FALSE(struggles_at(100));
    tick.wet = true;
    // The drop from 100 to 85 goes unnoticed because it came with the rain; later 80 against 85
    // counts on the third lap.
    for (int lap = 0; lap < 4; ++lap) EXPECT_FALSE(struggles_at(85));
    for (int lap = 0; lap < 2; ++lap) EXPECT_FALSE(struggles_at(80));
    EXPECT_TRUE(struggles_at(80));
}

TEST_F(CornerExits, that_only_varies_is_no_struggle) {
    for (int lap = 0; lap < 30; ++lap) {
        leave_at(lap == 0 ? 105.0F : std::array{100.0F, 98.0F, 101.0F, 96.0F, 100.0F}.at(lap % 5));
        EXPECT_TRUE(writes.is_empty()) << "on lap " << lap;
    }
}

}
