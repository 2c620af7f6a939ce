#include "driving/readings/hindrance.h"

#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

using namespace driving;

namespace {

TEST(Hindrance, lasts_until_the_car_is_back_at_speed) {
    Hindrances hindrances;
    double now = 0;
    telemetry::TelemetryData frame;
    bool is_held_up = false;
    const auto after = [&](double seconds) {
        Hindrance last = Hindrance::none;
        for (const double end = now + seconds; now < end; now += 0.1)
            last = hindrances.step(frame, is_held_up, now);
        return last;
    };
    using enum Hindrance;
    EXPECT_EQ(after(10), none);
    frame.session.flag_status = telemetry::flag_status::yellow;
    EXPECT_EQ(after(0.1), yellow_flag);
    frame.session.flag_status = telemetry::flag_status::green;
    EXPECT_EQ(after(2), yellow_flag);
    EXPECT_EQ(after(2), none);

    frame.is_off_track = true;
    EXPECT_EQ(after(0.3), none) << "two wheels over a kerb";
    EXPECT_EQ(after(1), off_road);
    frame.is_off_track = false;
    EXPECT_EQ(after(4), none);

    is_held_up = true;
    EXPECT_EQ(after(2), none) << "he may pass at once";
    EXPECT_EQ(after(2), slower_car);
}

}
