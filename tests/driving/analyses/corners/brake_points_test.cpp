#include "driving/analyses/corners/brake_points.h"

#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

// A lap at 180 km/h that is slowest at 1000 m, in the middle of its only corner.
std::shared_ptr<const coaching::ReferenceTrace> lap_with_apex() {
    std::vector<telemetry::TelemetryData> lap;
    for (int i = 0; i <= 200; ++i) {
        lap.push_back({.distance = static_cast<float>(i * 10)});
        lap.back().speed = i == 100 ? 80.0F : 180.0F;
    }
    return std::make_shared<const coaching::ReferenceTrace>(*coaching::ReferenceTrace::build(lap, 2000, 1));
}

struct BrakeLines : testing::Test, TickMaker {
    BrakePoints analysis;

    BrakeLines() {
        frame.lap_number = 3;
        references.brake_points.points = {{800, 200, 0.5F}};
        references.trace = lap_with_apex();
        tick.corners = std::make_shared<CornerList>(CornerList{
            "spa",
            {{.corner_number = 4, .distance_entry = 900, .distance_apex = 1000, .distance_exit = 1100}}});
    }
    Keys press(float distance, float speed = 200) {
        brake = {};
        brake.pressed = {distance, speed, 0.5F};
        return ask(analysis);
    }
    Keys release(float distance, float peak = 0.6F) {
        wait(200);
        brake = {};
        brake.released = {distance, 90, peak, 1};
        return ask(analysis);
    }
};

TEST_F(BrakeLines, compare_where_braking_begins) {
    EXPECT_EQ(press(804), Keys{});
    EXPECT_EQ(press(812), Keys{"brake.earlier_practice"});
    EXPECT_EQ(press(788), Keys{"brake.point_earlier_good"});
    EXPECT_EQ(press(812, 90), Keys{}) << "too slow to compare";
    EXPECT_EQ(press(851), Keys{}) << "another corner";
    frame.session.session_type = telemetry::session_type::qualifying;
    tick.qualifying = true;
    EXPECT_EQ(press(804), Keys{"brake.earlier_quali"});
    tick.wet = true;
    EXPECT_EQ(press(804), Keys{});
}

TEST_F(BrakeLines, judge_the_release_by_the_apex) {
    EXPECT_EQ(release(997), Keys{"brake.release_at_apex_nopb"});
    EXPECT_EQ(release(930), Keys{"brake.release_heavy_coast_nopb"});
    EXPECT_EQ(release(930, 0.4F), Keys{});
    references.brake_releases = {{963, 90, 0.6F, 1}};
    EXPECT_EQ(release(975), Keys{"brake.release_deeper_good"});
    EXPECT_EQ(release(992), Keys{"brake.release_late_apex"});
    EXPECT_EQ(release(940), Keys{"brake.release_early_short"});
    tick.now -= 100;
    EXPECT_EQ(release(975), Keys{}) << "once in three minutes";
    references.trace = nullptr;
    wait(200);
    EXPECT_EQ(release(985), Keys{"brake.release_vs_pb_later"});
    EXPECT_EQ(release(940), Keys{"brake.release_vs_pb_earlier"});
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
    press(0.04F, 5);
    EXPECT_EQ(pedal.released->peak_pressure, 0.9F);
    EXPECT_EQ(pedal.released->brake_duration, 2);
}

}
