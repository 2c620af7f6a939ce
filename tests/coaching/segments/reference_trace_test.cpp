#include "coaching/segments/reference_trace.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using coaching::ReferenceTrace;
using telemetry::TelemetryData;

namespace {

constexpr float radius = 400, lap_length = 2513;  // a circle
constexpr float nowhere = std::numeric_limits<float>::quiet_NaN();

TelemetryData sample(float distance, float speed = 180) {
    TelemetryData frame{.distance = distance};
    frame.speed = speed;
    const float angle = distance / radius;
    frame.player_world_position = telemetry::Vec3{radius * std::cos(angle), 3, radius * std::sin(angle)};
    return frame;
}
std::vector<TelemetryData> lap(float step = 7) {
    std::vector<TelemetryData> frames;
    for (float distance = 0; distance < lap_length; distance += step) frames.push_back(sample(distance));
    return frames;
}
ReferenceTrace trace_of(const std::vector<TelemetryData>& frames) {
    return ReferenceTrace::build(frames, lap_length, 7).value();
}

TEST(ReferenceTrace, needs_ten_places) {
    std::vector<TelemetryData> frames = lap(1);
    frames.resize(9);
    frames.push_back(frames.back());
    EXPECT_FALSE(ReferenceTrace::build(frames, lap_length, 7));
    frames.push_back(sample(9));
    EXPECT_TRUE(ReferenceTrace::build(frames, lap_length, 7));
    EXPECT_FALSE(ReferenceTrace::build(frames, nowhere, 7));
}

TEST(ReferenceTrace, knows_speeds_where_samples_are_near) {
    auto frames = lap();
    std::erase_if(frames, [](const TelemetryData& frame) {
        return frame.distance < 30 || (frame.distance > 1000 && frame.distance < 1060);
    });
    const ReferenceTrace trace = trace_of(frames);
    EXPECT_FALSE(trace.speed_at(0));
    EXPECT_EQ(trace.speed_at(10), 180);
    EXPECT_FALSE(trace.speed_at(1030));
    EXPECT_FALSE(trace.speed_at(lap_length + 26));
    EXPECT_EQ(trace.speed_at(lap_length + 25), 180);
    EXPECT_FALSE(trace.times());
}

TEST(ReferenceTrace, knows_the_shape_of_the_line) {
    const ReferenceTrace trace = trace_of(lap(1));
    EXPECT_NEAR(trace.curvature_at(500).value(), 1 / radius, 2e-4);
    EXPECT_NEAR(trace.sharpest_ahead(2400, 150).value(), 1 / radius, 1e-3);
    const auto at = *sample(500).player_world_position;
    EXPECT_TRUE(trace.is_curved_at(at, 500));
    EXPECT_NEAR(trace.lateral_offset({at[0] * 0.99F, 3, at[2] * 0.99F}, 500).value(), 4, 0.1);
    EXPECT_NEAR(trace.lateral_offset({at[0] * 1.01F, 3, at[2] * 1.01F}, 500).value(), -4, 0.1);

    auto frames = lap();
    for (std::size_t i = 0; i < frames.size() / 5; ++i) frames[i].player_world_position.reset();
    EXPECT_FALSE(trace_of(frames).curvature_at(2000)) << "too few samples tell where they were";
}

// Who drives his best lap once more is level with it all the way, and not a second ahead in the end.
TEST(ReferenceTrace, times_the_lap_by_the_times_by_clock_where_the_way_is_shorter_than_the_lap) {
    constexpr float shorter = 0.99F;
    auto frames = lap();
    for (TelemetryData& frame : frames) frame.timestamp = 1000 + frame.distance * shorter / 50;
    frames.insert(frames.begin(), sample(lap_length - 1));  // still of the lap before
    frames.front().timestamp = 999.98;
    const auto times = trace_of(frames).times_by_clock().value();
    for (const float distance : {70.F, 1400.F, 2450.F})
        EXPECT_NEAR(times.at(distance), distance * shorter / 50, 0.02);

    for (TelemetryData& frame : frames) frame.timestamp *= 1000;
    EXPECT_NEAR(trace_of(frames).times_by_clock()->at(lap_length), lap_length / 50, 0.1)
        << "no clock that tells seconds";
}

TEST(ReferenceTrace, times_the_lap) {
    const auto times = trace_of(lap()).times().value();
    EXPECT_NEAR(times.between(0, lap_length), lap_length / 50, 0.01);
}

}
