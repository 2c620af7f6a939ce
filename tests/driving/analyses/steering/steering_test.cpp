#include "driving/analyses/steering/steering.h"

#include "base/log.h"
#include "database/store_folder.h"
#include "driving/analyses/steering/steering_response.h"
#include "driving/driving_snapshot.h"
#include "driving/tick_maker.h"

#include <cmath>

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct Hands : testing::Test, TickMaker {
    LogCapture log;
    Steering steering;

    Hands() {
        frame.track = "Spa";
        frame.car = "car";
        frame.speed = 160;
    }
    // The wheel goes to and fro, and then rests.
    Keys corner(double seconds, int corrections, double each_way_s = 0.4) {
        frame.g_lat = 1;
        for (double time = 0; time < seconds; time += 0.033) {
            const double swings = corrections == 0 ? 0 : std::min(time / each_way_s, corrections + 1.0);
            frame.steer_angle = 60 + 30 * static_cast<float>(std::fabs(std::remainder(swings, 2)));
            wait(0.033);
            ask(steering);
        }
        frame.g_lat = 0.1F;
        ask(steering);
        return faults();
    }
    SteeringFigures figures() {
        DrivingSnapshot snapshot;
        steering.publish(tick, snapshot);
        return *snapshot.steering;
    }
};

TEST_F(Hands, are_judged_by_what_is_usual_for_them) {
    EXPECT_EQ(corner(3, 5), Keys{}) << "nothing is known of the driver yet";
    EXPECT_EQ(figures().corrections, 5);
    for (int i = 0; i < 29; ++i) corner(2, 0);
    EXPECT_FLOAT_EQ(figures().threshold, 1.3F);
    EXPECT_EQ(corner(1.4, 2), Keys{}) << "two are never a fault";
    EXPECT_EQ(corner(3.5, 5), Keys{"one_steering_input mild"});
    EXPECT_EQ(corner(2.6, 5), Keys{"one_steering_input severe"});
    const auto corners = figures().corners;
    corner(0.9, 1);
    EXPECT_EQ(figures().corners, corners) << "a kink is no corner";
}

TEST_F(Hands, that_tap_a_stick_are_at_fault_only_where_they_tap_more_than_usual) {
    EXPECT_EQ(corner(3, 20, 0.28), Keys{"one_steering_input mild"}) << "nothing is known of the driver yet";
    for (int i = 0; i < 30; ++i) corner(3, 20, 0.37);
    EXPECT_EQ(corner(3, 20, 0.28), Keys{});
    EXPECT_EQ(corner(3, 20, 0.25), Keys{"one_steering_input mild"});
}

TEST_F(Hands, at_speed_begin_anew_with_each_corner) {
    corner(3, 5);
    corner(3, 2);
    EXPECT_EQ(steering.at_speed(), 2);
}

TEST_F(Hands, that_the_store_refuses_are_offered_again_after_the_lap) {
    StoreFolder folder;
    auto db = database::Database::open(folder.files, folder.program).value();
    ASSERT_TRUE(db.run("ALTER TABLE steering_baselines RENAME TO away"));
    for (int i = 0; i < 30; ++i) corner(1.2, 0);
    writes.flush(db);
    EXPECT_TRUE(log.has("baseline write failed"));
    corner(1.2, 0);
    EXPECT_TRUE(writes.is_empty());
    ASSERT_TRUE(db.run("ALTER TABLE away RENAME TO steering_baselines"));
    steering.lap_done(tick);
    writes.flush(db);
    EXPECT_EQ(db.rows<int>("SELECT sample_count FROM steering_baselines").value(), std::vector{31});
}

TEST_F(Hands, show_how_late_the_car_answers_whichever_sign_the_force_has) {
    for (const float sign : {1.0F, -1.0F}) {
        SteeringResponse response;
        for (float time = 0; time < 6; time += 0.033F) {
            frame.steer_angle = 60 * std::sin(4 * time);
            frame.g_lat = sign * 1.5F * std::sin(4 * (time - 0.11F));
            response.observe(tick);
        }
        DrivingSnapshot snapshot;
        response.publish(tick, snapshot);
        EXPECT_NEAR(snapshot.steering_response.delay_ms.value_or(0), 110, 5);
        EXPECT_EQ(snapshot.steering_response.readings, 1);
    }
}

}
