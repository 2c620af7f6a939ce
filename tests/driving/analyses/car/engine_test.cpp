/*
 * Feeds water and oil temperatures to the engine analysis and checks when it warns, when it stays
 * quiet because the driver already knows, and when it speaks again. The analysis remembers what
 * was said, so the steps of a test build on each other, and assigning a new one forgets it.
 */
#include "coaching/trigger.h"
#include "driving/analyses/car/engine_temperature.h"
#include "driving/tick_maker.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct Engine : testing::Test, TickMaker {
    EngineTemperature analysis;

    // 0: the game does not tell
    Keys at(float water, float oil, bool overheating = false) {
        // A missing value must not look like an engine at 0 degrees, hence the empty Told.
        const auto told = [](float celsius) {
            return celsius > 0 ? telemetry::Told(celsius) : telemetry::Told<float>();
        };
        frame.water_temp = told(water);
        frame.oil_temp = told(oil);
        frame.engine_overheating = overheating;
        return hear(analysis);
    }
};

TEST_F(Engine, a_race_in_the_slipstream) {
    frame.lap_number = 5;
    EXPECT_EQ(at(112, 100), Keys{});
    frame.water_temp = 116;
    // Asking alone does not count as said: the same key is still heard 45 seconds later.
    EXPECT_EQ(ask(analysis), Keys{"engine.hot_water"});
    wait(45);
    EXPECT_EQ(at(116, 100), Keys{"engine.hot_water"}) << "there was no room for it";
    wait(100);
    EXPECT_EQ(at(117, 100), Keys{}) << "the driver knows";
    EXPECT_EQ(at(126, 100), Keys{"engine.critical_coolant"});
    EXPECT_EQ(lines.waiting()[0].line.trigger, coaching::Trigger::save_energy) << "so he lifts on purpose";
    EXPECT_EQ(text().substr(0, 20), "Water at 126 degrees");
    wait(60);
    EXPECT_EQ(at(130, 100), Keys{}) << "he knows that, too";
    // 126 was the last figure told; 130 is not enough for another warning, 131 is.
    EXPECT_EQ(at(131, 100), Keys{"engine.critical_coolant"}) << "it becomes worse";
    wait(60);
    EXPECT_EQ(at(120, 100), Keys{}) << "better already";
    EXPECT_EQ(at(95, 100), Keys{});
    // A single tick at 95 does not make the 126 news again.
    EXPECT_EQ(at(126, 100), Keys{}) << "cool for a moment";
    EXPECT_EQ(at(95, 100), Keys{});
    wait(20);
    EXPECT_EQ(at(90, 100), Keys{});
    EXPECT_EQ(at(90, 141), Keys{"engine.hot_oil"});
    frame.signs.has_finished = true;
    EXPECT_EQ(at(126, 141), Keys{}) << "the race is over";
}

TEST_F(Engine, is_cold_once) {
    frame.lap_number = 1;
    EXPECT_EQ(at(0, 0), Keys{});
    EXPECT_EQ(at(0, 65), Keys{"engine.cold_oil"});
    EXPECT_EQ(at(50, 65), Keys{});
    analysis = {};
    EXPECT_EQ(at(50, 90), Keys{"engine.cold_coolant"});
    analysis = {};
    frame.lap_number = 3;
    EXPECT_EQ(at(50, 65), Keys{});
}

TEST_F(Engine, the_game_s_own_warning_counts_with_and_without_figures) {
    // 104 is below the 112 that passed without a word in the race, so the game's flag alone causes
    // this.
    EXPECT_EQ(at(104, 100, true), Keys{"engine.critical_overheat"});
    analysis = {};
    EXPECT_EQ(at(0, 0, true), Keys{"engine.critical_unmeasured"});
}

}
