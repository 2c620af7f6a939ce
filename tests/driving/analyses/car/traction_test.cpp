/*
 * Checks what is said about the traction control level: by TractionControl from how much the
 * control worked in each corner, and by TcLevel from the slip of the rear wheels and at the end of
 * a lap. The fixture hands over one finished corner at a time and then lets ten seconds pass.
 * Sliding adds observed ticks that teach a limit, and a drive with one question a second.
 */
#include "driving/analyses/car/tc_level.h"
#include "driving/analyses/car/traction_control.h"
#include "driving/corners/corner_scores.h"
#include "driving/tick_maker.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct Traction : testing::Test, TickMaker {
    CornerPass pass;

    Traction() {
        tick.corners =
            std::make_shared<CornerList>(CornerList{"spa",
                                                    {{.corner_number = 1, .corner_name = "La Source"},
                                                     {.corner_number = 2, .corner_name = "Raidillon"}}});
        frame.tc = 0;
        frame.car = "bmw_m4_gt3";  // made for level 6
        frame.throttle = 1;
        frame.tc_level = 9;
        frame.lap_number = 3;
    }
    Keys corner(auto& analysis, std::uint8_t number, float tc_at_work) {
        pass.corner = tick.corners->corners[number - 1];
        pass.row.tc_activation_pct = tc_at_work;
        // tick only borrows pass, and the pointer is cleared after the question so that later
        // ticks do not meet the same corner again.
        tick.corner = &pass;
        const Keys keys = ask(analysis);
        tick.corner = nullptr;
        wait(10);
        return keys;
    }
};

TEST_F(Traction, control_that_works_hard_is_the_driver_s_affair_or_the_car_s) {
    const auto after_faults = [&](int faults) {
        TractionControl analysis;
        corner(analysis, 2, 10);
        technique.begin_tick({.tc = 0.5F});
        for (int i = 0; i < faults; ++i) technique.add_fault("throttle.tc_spike_mild", {});
        return corner(analysis, 1, 30);
    };
    EXPECT_EQ(after_faults(0), Keys{"electronics.tc_good_refine"});
    EXPECT_EQ(after_faults(3), Keys{"electronics.tc_high_technique"});
    EXPECT_EQ(after_faults(8), Keys{"electronics.tc_beginner_raise"});
    frame.lap_number = 12;
    EXPECT_EQ(after_faults(8), Keys{"electronics.tc_high_technique"});
    tick.wet = true;
    EXPECT_EQ(after_faults(8), Keys{});
}

TEST_F(Traction, control_that_rests_for_a_lap_is_set_too_high) {
    TractionControl analysis;
    EXPECT_EQ(corner(analysis, 1, 3), Keys{});
    // Corner 2 completes the lap of two corners. Level 9 is three above the 6 of this car and
    // brings two steps down; level 8, two above, brings one.
    EXPECT_EQ(corner(analysis, 2, 0), Keys{"electronics.tc_low_lower_2"});
    EXPECT_EQ(corner(analysis, 1, 0), Keys{});
    wait(300);
    frame.tc_level = 8;
    EXPECT_EQ(corner(analysis, 2, 0), Keys{"electronics.tc_low_lower_1"});

    wait(300);
    // A baseline of 3 takes the place of the 6, so level 8 is now five too high.
    baseline_tc = [](auto...) { return 3; };
    EXPECT_EQ(corner(analysis, 1, 0), Keys{"electronics.tc_low_lower_2"}) << "the baseline setup comes first";
}

struct Sliding : Traction {
    TcLevel analysis;

    void learn_limit(std::int32_t level, float slip) {
        frame.tc_level = level;
        // Only the rear wheels slip. Switching the control on and off 20 times at this slip shows
        // where it cuts in at this level.
        frame.slip_ratio = telemetry::Wheels{0, 0, slip, slip};
        for (int i = 0; i < 20; ++i)
            for (const float tc : {0.0F, 1.0F}) {
                frame.tc = tc;
                analysis.observe(tick);
            }
        frame.tc = 0;
    }
    Keys drive(double seconds, float slip) {
        frame.slip_ratio = telemetry::Wheels{0, 0, slip, slip};
        Keys heard;
        for (double time = 0; time < seconds; ++time, wait(1))
            for (std::string& key : ask(analysis)) heard.push_back(std::move(key));
        return heard;
    }
};

TEST_F(Sliding, far_below_the_limit_asks_for_less_control) {
    learn_limit(4, 0.1F);
    // Level 6 has to come last: learn_limit leaves the car at the level it has taught, and the
    // drive below needs 6 as the current one.
    learn_limit(6, 0.3F);
    EXPECT_EQ(drive(12, 0.08F), Keys{});
    // Twelve questions are too few, the thirteenth brings the line. A slip of 0.08 stays below
    // even the 0.1 of level 4, hence the suggested 4.
    EXPECT_EQ(drive(1, 0.08F), Keys{"tc.slip_lower"});
    EXPECT_EQ(lines.waiting()[0].line.values, (NamedValues{{"cur", "6"}, {"sug", "4"}}));
    EXPECT_EQ(drive(118, 0.08F), Keys{});
    EXPECT_EQ(drive(20, 0.2F), Keys{}) << "near enough";
}

TEST_F(Sliding, the_busiest_corner_is_named_at_the_end_of_the_lap) {
    const auto lap_with = [&](float tc_at_work) {
        analysis = {};
        corner(analysis, 1, 10);
        corner(analysis, 2, tc_at_work);
        Lines summary;
        analysis.lap_done(tick, summary);
        return summary.waiting().empty() ? "" : summary.waiting()[0].line.key;
    };
    // Corner 1 stays at 10, so corner 2 is the busiest each time.
    EXPECT_EQ(lap_with(20), "");
    EXPECT_EQ(lap_with(40), "tc.decrease_none");
    EXPECT_EQ(lap_with(60), "tc.decrease");
}

}
