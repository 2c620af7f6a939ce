/*
 * Takes the analyses of brake temperature and brake wear through simulated time and checks which
 * message keys they produce. drive() advances the clock in steps of half a second, and the
 * analysis keeps its memory between calls, so the expectations within a test depend on their
 * order. Assigning an empty analysis starts afresh without touching frame or clock.
 */
#include "driving/analyses/car/brake_heat.h"
#include "driving/analyses/car/brake_wear.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

template <class Analysis>
struct Brakes : testing::Test, TickMaker {
    Analysis analysis;
    std::string said;

    Brakes() { frame.speed = 200; }
    Keys drive(double seconds) {
        Keys heard;
        for (double time = 0; time < seconds; time += 0.5, wait(0.5))
            for (std::string& key : hear(analysis)) {
                heard.push_back(std::move(key));
                said = text();
            }
        return heard;
    }
};

struct BrakeTemperature : Brakes<BrakeHeat> {
    Keys at(telemetry::Wheels temperature, double seconds) {
        frame.brake_temp = temperature;
        return drive(seconds);
    }
};

TEST_F(BrakeTemperature, a_fight_and_a_lap_alone) {
    EXPECT_EQ(at({500, 500, 400, 400}, 20), Keys{});
    EXPECT_EQ(at({715, 500, 400, 400}, 20), Keys{}) << "hot only from 720 on";
    EXPECT_EQ(at({730, 760, 400, 400}, 20), Keys{"braketemp.hot_wheel"});
    EXPECT_EQ(at({710, 755, 400, 400}, 10), Keys{});
    EXPECT_EQ(at({630, 640, 400, 400}, 30), Keys{}) << "better, but not good";
    EXPECT_EQ(at({550, 560, 400, 400}, 10), Keys{"braketemp.normalized"});
    // The first warning came at 40 seconds at the earliest and this step ends at 150, so two
    // minutes have not passed.
    EXPECT_EQ(at({730, 760, 400, 400}, 40), Keys{}) << "two minutes after the first";
    // The critical message does not wait for those two minutes, and it names the hottest wheel.
    EXPECT_EQ(at({730, 880, 400, 400}, 20), Keys{"braketemp.critical_wheel"});
    EXPECT_EQ(said.substr(0, 17), "Front right brake");
}

TEST_F(BrakeTemperature, is_judged_by_what_is_known_of_the_car) {
    // With limits of its own this car is not hot at 760, though that was enough in the test above;
    // 930 is past its 900.
    frame.brake_working_temps = {.cold = 200, .best = 600, .hot = 900};
    EXPECT_EQ(at({760, 760, 700, 700}, 20), Keys{});
    EXPECT_EQ(at({930, 930, 700, 700}, 20), Keys{"braketemp.hot_wheel"});
    analysis = {};
    frame.brake_working_temps.reset();
    tick.game = names::GameKind::AC;
    frame.car = "lotus_49";
    // The same 100 degrees are silent here and very cold at the end: in between the brakes have
    // reached 400.
    EXPECT_EQ(at({100, 100, 90, 90}, 200), Keys{});
    EXPECT_EQ(at({400, 400, 350, 350}, 20), Keys{});
    EXPECT_EQ(at({100, 100, 90, 90}, 200), Keys{"braketemp.cold_very"});
}

TEST_F(BrakeTemperature, the_same_warning_comes_soon_only_when_it_is_worse) {
    const telemetry::Wheels hot{750, 750, 400, 400}, hotter{820, 750, 400, 400};
    EXPECT_EQ(at(hot, 10), Keys{"braketemp.hot_wheel"});
    EXPECT_EQ(at(hot, 150), Keys{});
    // From 160 seconds on, 820 instead of 750 is worse and is told within ten seconds. Then it is
    // silent until 1050 and repeated by 1070, about a quarter of an hour later.
    EXPECT_EQ(at(hotter, 10), Keys{"braketemp.hot_wheel"});
    EXPECT_EQ(at(hotter, 880), Keys{});
    EXPECT_EQ(at(hotter, 20), Keys{"braketemp.hot_wheel"});
}

TEST_F(BrakeTemperature, cold_brakes_in_the_dry_only) {
    EXPECT_EQ(at({150, 150, 120, 120}, 200), Keys{"braketemp.cold_moderate"});
    EXPECT_EQ(at({85, 85, 75, 75}, 200), Keys{"braketemp.cold_very"});
    frame.tyre_compound_name = "wet_compound";
    EXPECT_EQ(at({90, 90, 80, 80}, 200), Keys{});
    // Cleared so that the silence comes from the low speed and not from the warnings already
    // given.
    analysis = {};
    frame.tyre_compound_name = "dry_compound";
    frame.speed = 50;
    EXPECT_EQ(at({90, 90, 80, 80}, 200), Keys{}) << "behind the safety car";
}

TEST_F(BrakeTemperature, a_long_straight_is_no_reason_to_speak) {
    // A lap takes 40 seconds, and hot brakes end its coldest part after 15. With 90 seconds on end
    // the same temperatures do count.
    for (int lap = 0; lap < 5; ++lap) {
        EXPECT_EQ(at({550, 550, 290, 290}, 5), Keys{});
        EXPECT_EQ(at({290, 290, 190, 190}, 20), Keys{});
        EXPECT_EQ(at({160, 160, 125, 125}, 15), Keys{});
    }
    EXPECT_EQ(at({160, 160, 125, 125}, 90), Keys{"braketemp.cold_moderate"}) << "behind the safety car";
}

struct WornBrakes : Brakes<BrakeWear> {
    Keys with_pads(float front_left, double seconds) {
        frame.pads_left = telemetry::Wheels{front_left, 97, 97, 97};
        return drive(seconds);
    }
};

TEST_F(WornBrakes, a_long_race) {
    EXPECT_EQ(with_pads(51, 100), Keys{});
    EXPECT_EQ(with_pads(50, 100), Keys{"brakewear.pad_half"});
    EXPECT_EQ(with_pads(24, 100), Keys{"brakewear.pad_low"});
    EXPECT_EQ(with_pads(9.6F, 100), Keys{"brakewear.pad_critical"});
    EXPECT_EQ(said, "The front left brake pad is nearly gone, 10 percent left. Box now.");
    frame.session.session_type = telemetry::session_type::race;
    frame.session.time_remaining_ms = 0;
    tick.laps_to_go = 1.4F;
    EXPECT_EQ(with_pads(9.6F, 100), Keys{"brakewear.pad_critical"}) << "the time is up, and not his race";
    tick.laps_to_go = 0.9F;
    // 200 seconds would be enough for a repeat, as the critical message came again within the 100
    // seconds before.
    EXPECT_EQ(with_pads(5, 200), Keys{}) << "nobody stops on the last lap";
}

TEST_F(WornBrakes, that_last_to_the_flag_need_no_stop) {
    // 0.5 % in a minute: 20 % are enough for 40 minutes
    const auto low_with = [&](float minutes_left) {
        // A new analysis has to learn the wear from 25.5 to 25 in a minute. 20 minutes then cost
        // 10 of the 25 percent, but 50 minutes would take all 25.
        analysis = {};
        frame.session.time_remaining_ms = minutes_left * 60'000;
        frame.pads_left = telemetry::Wheels{25.5F, 25.5F, 25.5F, 25.5F};
        drive(1);
        wait(60);
        frame.pads_left = telemetry::Wheels{25, 25, 25, 25};
        return drive(1);
    };
    EXPECT_EQ(low_with(20), Keys{});
    EXPECT_EQ(low_with(50), Keys{"brakewear.pad_low"});
}

TEST_F(WornBrakes, discs_are_told_where_the_game_says_nothing_of_the_pads) {
    // pads_left stays unset, so the discs are judged in its place.
    frame.discs_left = telemetry::Wheels{24, 50, 50, 50};
    EXPECT_EQ(drive(1), Keys{"brakewear.disc_low"});
}

}
