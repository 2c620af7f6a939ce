/*
 * Checks two steps of judging the brakes: the pedal's readings become a press and a release, and a
 * press is measured against the nearest brake point of the best lap. The offset is positive when
 * the driver brakes late, so 812 against 800 gives 12.
 */
#include "driving/analyses/corners/brake_points.h"

#include "driving/driving_snapshot.h"
#include "driving/tick_maker.h"

using namespace driving;

namespace {

TEST(BrakePoints, are_held_against_the_nearest_one_of_the_best_lap) {
    TickMaker maker;
    BrakePoints points;
    maker.references.brake_points.points = {{800, 200, 0.5F}};
    const auto press = [&](float distance, float speed = 200) {
        maker.brake.pressed = {distance, speed, 0.5F};
        maker.ask(points);
        DrivingSnapshot snapshot;
        points.publish(maker.tick, snapshot);
        return snapshot.last_brake_offset_m;
    };
    EXPECT_EQ(press(812), 12);
    EXPECT_EQ(press(788), -12);
    EXPECT_EQ(press(851), std::nullopt) << "another corner";
    EXPECT_EQ(press(812, 180), std::nullopt) << "on an out lap";
}

TEST(BrakePedal, notes_braking_in_earnest) {
    BrakePedal pedal;
    telemetry::TelemetryData frame;
    const auto press = [&](float brake, double now) {
        frame.brake = brake;
        frame.distance += 10;
        pedal.step(frame, now);
    };
    press(0.25F, 1);
    EXPECT_EQ(pedal.pressed->distance, 10);
    press(0, 2);
    EXPECT_FALSE(pedal.released) << "a touch";
    press(0.2F, 3);
    press(0.9F, 4);
    // The release is seen at 0.04, before the pedal is quite free, and the duration runs from the
    // press at 3 to here: 5 - 3 = 2.
    press(0.04F, 5);
    EXPECT_EQ(pedal.released->peak_pressure, 0.9F);
    EXPECT_EQ(pedal.released->brake_duration, 2);
}

}
