/*
 * Checks how contact with a kerb is felt, how hard strikes are judged, and when a driver is told
 * that he misses a kerb his quick laps used. The fixture plays single ticks or whole laps of 600 m
 * with one corner, and gathers the faults in keys. Kerbs learns from lap to lap and from tick to
 * tick, so tick number, time, distance and lap number have to advance together as they would in a
 * game.
 */
#include "driving/analyses/kerbs/kerbs.h"

#include "driving/driving_snapshot.h"
#include "driving/tick_maker.h"

using namespace driving;
using coaching::LoopAction;
using Keys = std::vector<std::string>;

namespace {

TEST(KerbSensor, feels_a_chassis_that_twists_or_jumps_in_any_unit) {
    // The same car in numbers a thousand times smaller, so a threshold fixed in one unit would
    // fail one of the two rounds.
    for (const float unit : {1.0F, 0.001F}) {
        telemetry::TelemetryData resting;
        resting.suspension_travel.fill(20 * unit);
        resting.ride_height = std::array{50 * unit, 70 * unit};
        KerbSensor sensor;
        sensor.settle(resting, 0);
        // Starts from the resting car each time, so the cases don't add up. Only the second ride
        // height rises, and 9 stands for no wheel, as the real ones are 0 to 3.
        const auto feel = [&](telemetry::Wheels more, float higher) {
            telemetry::TelemetryData frame = resting;
            for (std::size_t i = 0; i < 4; ++i) frame.suspension_travel[i] += more[i] * unit;
            frame.ride_height = std::array{50 * unit, (70 + higher) * unit};
            return std::pair(sensor.feel(frame).has_value(), sensor.wheel_on_kerb(frame).value_or(9));
        };
        EXPECT_EQ(feel({}, 4), std::pair(false, std::size_t{9}));
        EXPECT_EQ(feel({}, 6), std::pair(true, std::size_t{9}));
        EXPECT_EQ(feel({0, 9, 0, 0}, 0), std::pair(true, std::size_t{1}));
        // Each pair of wheels differs by 30, and by the same sign, so the chassis leans without
        // twisting. A single wheel that is 9 higher makes one pair differ and the other not, which
        // is a twist.
        EXPECT_FALSE(feel({15, -15, 15, -15}, 0).first) << "the car rolls";
    }
}

struct OnKerbs : testing::Test, TickMaker {
    Kerbs kerbs;
    Keys keys;
    bool may_miss_kerb = false;  // seen since the last look

    OnKerbs() {
        frame.speed = 120;
        frame.lap_number = 1;
        tick.corners = std::make_shared<CornerList>(CornerList{
            "spa",
            {{.corner_number = 3, .distance_entry = 100, .distance_apex = 150, .distance_exit = 200}}});
    }
    // The technique has to know the tick and its corner before the analysis is asked, and the
    // faults are read after that. An open kerb visit is remembered in may_miss_kerb because it may
    // be closed again before the test looks.
    void step(float vibration = 0, float vertical = 0) {
        frame.kerb_vibration = vibration;
        frame.local_acceleration[1] = vertical;
        ++tick.number;
        wait(0.033);
        technique.begin_tick({.time = tick.now, .corner = 3});
        ask(kerbs);
        for (const std::string& fault : faults()) keys.push_back(fault);
        may_miss_kerb = may_miss_kerb || technique.kerb_visit_open(3);
    }
    // The first step sets a level of 2, so that the jolt is the jump from it and not the whole
    // reading. The three quiet steps afterwards end the contact. The keys are handed out and
    // emptied, so each strike is judged alone.
    Keys strike(float jolt) {
        step(0, 2);
        step(0.3F, 2 + jolt);
        for (int i = 0; i < 3; ++i) step();
        return std::exchange(keys, {});
    }
    // A lap is 300 steps of 0.033 s, or 9.9 s. The kerb is touched in one step, at the apex at 150
    // m, and a slower lap gets its extra time after the last step.
    void lap(bool takes_kerb, double slower_s = 0) {
        ++frame.lap_number;
        for (frame.distance = 0; frame.distance < 600; frame.distance += 2)
            step(takes_kerb && frame.distance == 150 ? 0.3F : 0);
        wait(slower_s);
    }
    KerbFigures figures() {
        DrivingSnapshot snapshot;
        kerbs.publish(tick, snapshot);
        return snapshot.kerbs;
    }
};

TEST_F(OnKerbs, a_strike_is_too_hard_from_2_g_and_in_the_wet_from_1_g) {
    EXPECT_EQ(strike(9.81F), Keys{});
    EXPECT_EQ(strike(20), Keys{"kerb_softer"});
    EXPECT_EQ(strike(30), Keys{"kerb_softer"});
    // Severity is the jolt as a share of 2 g, capped at 1. 9.81 is 1 g and gives 0.5, while 20 and
    // 30 are both above 2 g and give 1 each, so the mean is 2.5 over 3.
    EXPECT_NEAR(figures().mean_severity, 2.5 / 3, 0.01);
    tick.wet = true;
    EXPECT_EQ(strike(10), Keys{"kerb_off_wet"});
    // At 55 even a jolt of 30 is no contact, so the count stays at the four strikes before it.
    frame.speed = 55;
    strike(30);
    EXPECT_EQ(figures().contacts, 4);
    tick.phase = telemetry::LapPhase::OutLap;
    step();
    EXPECT_EQ(figures().contacts, 0);
}

TEST_F(OnKerbs, a_car_that_rests_lower_is_not_on_a_kerb_for_ever) {
    frame.ride_height = std::array{50.0F, 70.0F};
    step();
    // The car sinks by 10 and stays there for about ten seconds. That may count as one contact,
    // but the new height has to become the resting one.
    frame.ride_height = std::array{40.0F, 60.0F};
    for (int i = 0; i < 300; ++i) step();
    EXPECT_EQ(figures().contacts, 1);
}

TEST_F(OnKerbs, one_of_the_quickest_laps_is_missed_after_two_laps_without_it) {
    for (int i = 0; i < 3; ++i) lap(true);
    lap(false, 1);
    lap(false, 1);
    EXPECT_EQ(keys, Keys{});
    EXPECT_FALSE(may_miss_kerb) << "whoever judges the corner need not wait";
    lap(false, 1);
    EXPECT_TRUE(may_miss_kerb);
    EXPECT_EQ(keys, Keys{"kerb_more_apex"});
    EXPECT_FALSE(technique.kerb_visit_open(3));

    // The jump in tick numbers means that the analysis was not asked for a while. The lap after it
    // must not add a second fault.
    tick.number += 5;  // a battle, perhaps
    lap(false);
    EXPECT_EQ(technique.count(LoopAction::kerb_more_apex), 1);
}

TEST_F(OnKerbs, laps_may_be_counted_behind_the_line_or_before_it) {
    struct Row {
        float counted_at;  // m
        bool was_moved;    // back by a part of a lap
    };
    // With 480 the lap number rises 120 m before the line, with 2 it rises just behind it. In the
    // last row the car is put back from 300 to 100 m once in lap 5, passing the corner twice. That
    // lap then doesn't count as one without the kerb, so by lap 7 there are too few to speak of.
    for (const Row& row : {Row{0, false}, Row{2, false}, Row{480, false}, Row{2, true}}) {
        kerbs = {};
        keys.clear();
        bool moves = row.was_moved;
        for (int lap = 1; lap <= 7; ++lap) {
            const bool is_quick = lap <= 4;
            for (frame.distance = 0; frame.distance < 600; frame.distance += 2) {
                // The jump comes before the lap number and the position are worked out, so both
                // fit the new distance.
                if (lap == 5 && frame.distance == 300 && std::exchange(moves, false)) frame.distance = 100;
                frame.lap_number = lap + (frame.distance >= row.counted_at ? 1 : 0);
                frame.normalized_position = frame.distance / 600;
                step(is_quick && frame.distance == 150 ? 0.3F : 0);
            }
            wait(is_quick ? 0 : 1);
        }
        EXPECT_EQ(keys, row.was_moved ? Keys{} : Keys{"kerb_more_apex"}) << row.counted_at;
    }
}

}
