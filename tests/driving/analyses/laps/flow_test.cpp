/*
 * Drives whole laps with a chosen time and a chosen restlessness of the hands, and checks when the
 * rhythm is said to be found, lost or found again. Each lap is observed tick by tick and then
 * judged once, and the state in flow carries over to the next lap.
 */
#include "driving/analyses/laps/flow.h"

#include "driving/tick_maker.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct FlowTest : testing::Test, TickMaker {
    Flow flow;
    LapResult lap{.notes = {.is_valid = true}};

    // With as many turns of the wheel a minute
    Keys drive(double lap_time, int turns = 10) {
        frame.speed = 180;
        tick.racing_line_offset = 0.5F;
        for (int i = 0; i < 900; ++i) {
            wait(lap_time / 900);
            // A full turn is two half turns, so at 10 turns a minute the wheel changes sides every
            // 3 seconds, and at 120 every quarter of a second.
            const int half_turns = static_cast<int>(i * lap_time / 900 / 30 * turns);
            frame.steer_angle = half_turns % 2 == 0 ? 40 : -40;
            frame.throttle = frame.steer_angle / 200 + 0.5F;
            flow.observe(tick);
        }
        lap.driven.lap_time = lap_time;
        tick.lap = &lap;
        lines = {};
        flow.judge(tick, lines);
        Keys keys;
        for (const auto& found : lines.waiting()) keys.push_back(found.line.key);
        return keys;
    }
};

TEST_F(FlowTest, a_driver_finds_his_rhythm_loses_it_and_finds_it_again) {
    EXPECT_EQ(drive(90.1), Keys{});
    EXPECT_EQ(drive(90.4), Keys{});
    EXPECT_EQ(drive(90.2), Keys{"flow.enter"});
    EXPECT_EQ(text(), "You've found your rhythm. Right on it, lap after lap.");
    EXPECT_EQ(drive(90.3), Keys{});
    EXPECT_EQ(drive(93), Keys{"flow.exit"});
    Keys heard;
    // The times cycle from 90.0 to 90.3, and over twelve such laps the return is told just once.
    for (int i = 0; i < 12; ++i) std::ranges::move(drive(90 + 0.1 * (i % 4)), std::back_inserter(heard));
    EXPECT_EQ(heard, Keys{"flow.return"});
}

TEST_F(FlowTest, who_gets_quicker_has_not_lost_his_rhythm) {
    for (const double time : {90.1, 90.4, 90.2}) drive(time);
    EXPECT_EQ(drive(89.3), Keys{});
}

TEST_F(FlowTest, a_flag_or_a_slower_car_ends_no_rhythm) {
    for (const double time : {90.1, 90.4, 90.2}) drive(time);
    lap.notes.was_hindered = true;
    EXPECT_EQ(drive(95), Keys{});
    lap.notes.was_hindered = false;
    EXPECT_EQ(drive(90.3), Keys{});
    // This proves that the hindered lap had not ended the rhythm: it can be lost now only because
    // it still held.
    EXPECT_EQ(drive(95), Keys{"flow.exit"});
}

TEST_F(FlowTest, hectic_hands_are_no_rhythm) {
    // The lap times are identical, so nothing but the steering keeps the rhythm from being found.
    for (int i = 0; i < 5; ++i) EXPECT_EQ(drive(90.1, 120), Keys{});
}

}
