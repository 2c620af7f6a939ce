#include "driving/analyses/corners/corner_exit.h"

#include "driving/tick_maker.h"

using namespace driving;

namespace {

TEST(CornerExit, that_is_slow_on_lap_after_lap_is_a_weakness) {
    TickMaker maker;
    auto& exits = maker.analyses.get<CornerExit>();
    auto& weaknesses = maker.analyses.get<Weaknesses>();
    const LapResult at_pace{.driven = {.lap_time = 90}, .pace = 90, .is_clean = true};
    CornerPass pass{.corner = {.corner_number = 1}, .row = {.corner_number = 1}, .lap_valid = true};
    maker.tick.corner = &pass;
    maker.tick.lap = &at_pace;
    for (const float speed : {100.0F, 100.0F, 100.0F, 97.0F, 97.0F, 97.0F, 97.0F}) {
        EXPECT_TRUE(weaknesses.worst(maker.track.key, std::nullopt).empty());
        pass.row.exit_speed = speed;
        maker.ask(exits);
        exits.lap_done(maker.tick);
    }
    maker.ask(exits);
    EXPECT_EQ(weaknesses.worst(maker.track.key, std::nullopt).at(0).places[0], "Turn 1");
}

TEST(CornerExit, in_the_rain_is_held_against_others_in_the_rain) {
    TickMaker maker;
    auto& exits = maker.analyses.get<CornerExit>();
    const LapResult at_pace{.driven = {.lap_time = 90}, .pace = 90, .is_clean = true};
    CornerPass pass{.corner = {.corner_number = 1}, .row = {.corner_number = 1}, .lap_valid = true};
    maker.tick.corner = &pass;
    maker.tick.lap = &at_pace;
    const auto struggles_at = [&](float speed) {
        pass.row.exit_speed = speed;
        maker.ask(exits);
        exits.lap_done(maker.tick);
        return !std::exchange(maker.writes, {}).is_empty();
    };
    for (int lap = 0; lap < 4; ++lap) EXPECT_FALSE(struggles_at(100));
    maker.tick.wet = true;
    for (int lap = 0; lap < 4; ++lap) EXPECT_FALSE(struggles_at(85));
    for (int lap = 0; lap < 2; ++lap) EXPECT_FALSE(struggles_at(80));
    EXPECT_TRUE(struggles_at(80));
}

TEST(CornerExit, that_only_varies_is_no_struggle) {
    TickMaker maker;
    auto& exits = maker.analyses.get<CornerExit>();
    const LapResult at_pace{.driven = {.lap_time = 90}, .pace = 90, .is_clean = true};
    CornerPass pass{.corner = {.corner_number = 1}, .row = {.corner_number = 1}, .lap_valid = true};
    maker.tick.corner = &pass;
    maker.tick.lap = &at_pace;
    for (int lap = 0; lap < 30; ++lap) {
        pass.row.exit_speed =
            lap == 0 ? 105.0F : std::array{100.0F, 98.0F, 101.0F, 96.0F, 100.0F}.at(lap % 5);
        maker.ask(exits);
        exits.lap_done(maker.tick);
        EXPECT_TRUE(maker.writes.is_empty()) << "on lap " << lap;
    }
}

}
