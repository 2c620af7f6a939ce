/*
 * Drives a car round a 5 km lap in steps of 5 m and checks at which distance the slip map and the
 * advice on slippery corners speak up. Laps moves the frame, lets the caller's function shape it,
 * asks the analysis after each step and returns every key with its distance. What goes wrong on
 * one lap is told on the next, so a test runs its laps in order on one analysis, and that order
 * matters.
 */
#include "driving/analyses/car/slip_map.h"
#include "driving/analyses/car/slippery_corners.h"
#include "driving/tick_maker.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <cmath>

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

constexpr float lap_m = 5000;

// Drives laps of 5 km at 180 km/h, with a corner at 1000 m and one at 3000 m.
template <class Analysis>
struct Laps : testing::Test, TickMaker {
    Analysis analysis;

    Laps() {
        frame.car = "bmw_m4_gt3";
        frame.speed = 180;
        // Brake points lie 100 m before the entries. The wetcorner lines expected at 700 thus come
        // 200 m before the brake point at 900, and the slid_here lines at 800 come 200 m before
        // the entry at 1000.
        tick.corners = std::make_shared<CornerList>(CornerList{"spa",
                                                               {{.corner_number = 1,
                                                                 .corner_name = "La Source",
                                                                 .distance_entry = 1000,
                                                                 .distance_apex = 1050,
                                                                 .distance_exit = 1100,
                                                                 .typical_brake_point = 900},
                                                                {.corner_number = 8,
                                                                 .corner_name = "Bruxelles",
                                                                 .distance_entry = 3000,
                                                                 .distance_apex = 3050,
                                                                 .distance_exit = 3100,
                                                                 .typical_brake_point = 2900}}});
    }
    // `drive(distance)` sets what the car does there.
    Keys lap(auto drive) {
        Keys heard;
        ++frame.lap_number;
        // The loop runs on the frame's own distance, so drive may move the car: if it sets 800,
        // the next step is 805.
        for (frame.distance = 0; frame.distance < lap_m; frame.distance += 5) {
            // 5 m in 0.1 s are the 50 m/s of 180 km/h, so a lap takes 100 s. A change of step or
            // speed has to be matched here.
            frame.timestamp += 0.1;
            tick.in_corner = tracks::active_corner_at(tick.corners->corners, frame.distance);
            drive(frame.distance);
            for (std::string& key : ask(analysis)) {
                heard.push_back(fmt::format("{} at {}", key, frame.distance));
                said = lines.waiting()[0].line;
            }
        }
        return heard;
    }
    coaching::CoachingMessage said;
};

struct Slides : Laps<SlipMap> {
    Keys slide_at(std::vector<float> places) {
        return lap([&](float distance) {
            // Each place is a stretch of 50 m without its end, so 3000 and 3050 join into one
            // slide from 3000 to 3100.
            const bool slides = std::ranges::any_of(
                places, [&](float place) { return distance >= place && distance < place + 50; });
            frame.slip_angle = telemetry::Wheels{0, 0, 0, slides ? -0.3F : 0.1F};
        });
    }
};

TEST_F(Slides, are_told_on_the_next_lap) {
    EXPECT_EQ(slide_at({}), Keys{});
    EXPECT_EQ(slide_at({1000}), Keys{});
    // Speaks of the slide of the lap before. This lap's own slides follow on the next: Bruxelles
    // once for its joined 100 m, and nothing for 4000, which lies in no corner.
    EXPECT_EQ(slide_at({1000, 3000, 3050, 4000}), Keys{"slipmap.slid_here at 800"});
    EXPECT_EQ(slide_at({}), (Keys{"slipmap.slid_here at 800", "slipmap.slid_here at 2800"}));
    EXPECT_EQ(said.category, "slip_map:Bruxelles");
    EXPECT_EQ(slide_at({}), Keys{});
}

TEST_F(Slides, outlive_the_session_but_not_the_car) {
    for (int i = 0; i < 3; ++i) slide_at({});
    analysis.new_session();
    frame.lap_number = 0;
    EXPECT_EQ(slide_at({1000}), Keys{});
    EXPECT_EQ(slide_at({1000}), Keys{"slipmap.slid_here at 800"});
    // In the first car the second lap with a slide was told at once, as the laps before
    // new_session still counted. The same two laps in another car bring nothing.
    frame.car = "porsche_992_gt3_r";
    EXPECT_EQ(slide_at({1000}), Keys{});
    EXPECT_EQ(slide_at({1000}), Keys{});
}

struct Slippery : Laps<SlipperyCorners> {
    struct Driving {
        float front_slip = 0, tc = 0, turned_braking_m = 0;
        std::int32_t gear = 3;
    };
    // In the first corner
    Keys lap_with(Driving driving) {
        // Brakes from 900 to 1000 and opens the throttle from 1050 to 1250. tc is the share of
        // those 200 m with the control at work, so 0.6 lasts until 1170. A turned_braking_m of 80
        // turns the wheel after 920, with the brake still on; with 0 it turns after 1000 and the
        // two do not overlap.
        return lap([=, this](float distance) {
            const bool way_in = distance >= 900 && distance < 1000,
                       way_out = distance >= 1050 && distance < 1250;
            frame.brake = way_in ? 0.8F : 0;
            frame.throttle = way_out ? 1 : 0;
            frame.tc = way_out && distance < 1050 + 200 * driving.tc ? 1 : 0;
            frame.gear = driving.gear;
            frame.slip_ratio = telemetry::Wheels{0, way_in ? driving.front_slip : 0};
            frame.steer_angle = distance > 1000 - driving.turned_braking_m && distance < 1100 ? 90 : 5;
        });
    }
};

TEST_F(Slippery, a_front_wheel_that_nearly_locked) {
    EXPECT_EQ(lap_with({.front_slip = -0.3F}), Keys{});
    EXPECT_EQ(lap_with({.front_slip = -0.6F}), Keys{"wetcorner.lockup at 700"});
    EXPECT_EQ(lap_with({}), Keys{}) << "the lock-up itself the driver has noticed";
}

TEST_F(Slippery, front_wheels_that_nearly_lock_wherever_he_brakes) {
    std::vector<names::CornerDefinition> corners;
    for (std::uint8_t number = 1; number <= 4; ++number)
        corners.push_back({.corner_number = number,
                           .corner_name = fmt::format("Turn {}", number),
                           .distance_entry = 1000U * number,
                           .distance_apex = 1000U * number + 50,
                           .distance_exit = 1000U * number + 100,
                           .typical_brake_point = 1000U * number - 100});
    tick.corners = std::make_shared<CornerList>(CornerList{"spa", corners});
    // Slip before one or two of the four corners gives a line for each; slip before all four gives
    // none. The first lap teaches, and the lines are counted on the second.
    for (const auto& [slips_until, lines] : {std::pair(1000.0F, 1U), {2000.0F, 2U}, {4000.0F, 0U}}) {
        analysis = {};
        const auto drive = [&](float distance) {
            const bool way_in = std::fmod(distance, 1000.0F) >= 900;
            frame.brake = way_in ? 0.8F : 0;
            frame.slip_ratio = telemetry::Wheels{way_in && distance < slips_until ? -0.2F : 0.0F};
        };
        lap(drive);
        EXPECT_EQ(lap(drive).size(), lines) << slips_until;
    }
}

TEST_F(Slippery, a_spin_is_no_braking_with_the_wheel_turned) {
    frame.session.session_type = 0;
    for (const auto& [slowest, keys] :
         {std::pair(60.0F, Keys{"wetcorner.brake_straight at 700"}), {10.0F, Keys{}}}) {
        analysis = {};
        for (int i = 0; i < 3; ++i) lap_with({});
        // Brake and wheel are the same in both cases. Only the speed at 1095 differs: 60 still
        // counts as braking with the wheel turned, 10 is a spin.
        lap([&](float distance) {
            const bool spins = distance >= 1000 && distance < 1100;
            frame.brake = spins ? 1 : 0;
            frame.steer_angle = spins ? 300 : 5;
            frame.speed = distance == 1095 ? slowest : 180;
        });
        EXPECT_EQ(lap_with({}), keys) << slowest;
    }
}

TEST_F(Slippery, rear_wheels_that_spin_more_than_usual) {
    for (int i = 0; i < 3; ++i) lap_with({.tc = 0.1F});
    lap_with({.tc = 0.6F});
    // Gear 4 is new on this lap, so the plain exit_spin comes. After two laps in it with little
    // control at work, the next spin in gear 3 brings the line that names gear 4.
    EXPECT_EQ(lap_with({.tc = 0.1F, .gear = 4}), Keys{"wetcorner.exit_spin at 700"});
    lap_with({.tc = 0.1F, .gear = 4});
    lap_with({.tc = 0.6F});
    EXPECT_EQ(lap_with({}), Keys{"wetcorner.exit_spin_gear at 700"});
    EXPECT_EQ(said.values[1].value, "4");
    tick.race = true;
    lap_with({.tc = 0.9F});
    EXPECT_EQ(lap_with({}), Keys{}) << "in a race the driver has other worries";
}

TEST_F(Slippery, braking_with_the_wheel_turned) {
    frame.session.session_type = 0;
    for (int i = 0; i < 3; ++i) lap_with({});
    lap_with({.turned_braking_m = 80});
    EXPECT_EQ(lap_with({.turned_braking_m = 80}), Keys{"wetcorner.brake_straight at 700"});
    EXPECT_EQ(lap_with({}), Keys{}) << "once is enough";
}

TEST_F(Slippery, who_takes_a_corner_back_brakes_for_it_twice) {
    frame.session.session_type = 0;
    for (int i = 0; i < 3; ++i) lap_with({.turned_braking_m = 80});
    int takes_back = 1;
    // Goes back from 1000 to 800 once, as takes_back is spent on the first pass, and then brakes
    // through the same 80 m again. If the lost attempt counted, this lap would hold 32 steps of
    // braking with the wheel turned, where each lap before has 15.
    lap([&](float distance) {
        const bool turns_in = distance >= 920 && distance < 1000;
        frame.brake = turns_in ? 0.8F : 0;
        frame.steer_angle = turns_in ? 90 : 5;
        frame_tick.events.flashback = distance == 1000 && takes_back-- > 0;
        if (frame_tick.events.flashback) frame.distance = 800;
    });
    EXPECT_EQ(lap_with({.turned_braking_m = 80}), Keys{});
}

TEST_F(Slippery, in_a_race_every_third_lap) {
    tick.race = true;
    Keys heard;
    // Six of the seven laps follow a near lock-up, and a line on every third of them makes two.
    for (int i = 0; i < 7; ++i)
        for (const std::string& key : lap_with({.front_slip = -0.3F})) heard.push_back(key);
    EXPECT_EQ(heard.size(), 2);
}

}
