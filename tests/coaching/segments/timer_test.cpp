#include "coaching/segments/timer.h"

#include "base/log.h"

#include <gmock/gmock.h>

#include <cmath>

namespace coaching {
namespace {

TEST(Segments, corners_that_overlap_or_pass_the_line_are_fitted_in) {
    const std::vector<TimingCorner> corners{{"C", 3, 900, 950, 1020},
                                            {"A", 1, 100, 150, 220},
                                            {"B", 2, 200, 210, 300},
                                            {"In B", 4, 250, 260, 290}};
    EXPECT_THAT(rebuild_segments(corners, 1000), testing::IsEmpty());
    std::vector<std::array<double, 4>> bounds;
    for (const Segment& segment : rebuild_segments(fit_into_lap(corners, 1000), 1000))
        bounds.push_back({segment.start_m, segment.entry_m, segment.apex_m, segment.end_m});
    EXPECT_EQ(
        bounds,
        (decltype(bounds){
            {0, 100, 150, 220}, {220, 220, 220, 300}, {300, 900, 950, 1000}, {1000, 1000, 1000, 1000}}));
}

TEST(Segments, the_way_out_of_a_corner_ends_at_the_next_one_or_soon_behind_it) {
    const std::vector<TimingCorner> corners{
        {"A", 1, 100, 150, 200}, {"B", 2, 250, 280, 300}, {"C", 3, 900, 920, 950}};
    std::vector<double> ends;
    for (const Segment& segment : rebuild_segments(corners, 1000)) ends.push_back(segment.way_out_m);
    EXPECT_EQ(ends, (std::vector<double>{250, 400, 0, 0}));
}

TEST(LineCrossings, need_two_clean_ones) {
    const auto finish_s = [](std::initializer_list<double> distances) {
        std::vector<TelemetryPoint> lap;
        for (const double metres : distances) lap.push_back({static_cast<double>(lap.size()), metres});
        const auto line = lap_line_crossings(lap, 5000);
        return line ? line->finish_s : -1;
    };
    EXPECT_DOUBLE_EQ(finish_s({0, 0, 2500, 4990, 3, 20}), 3 + 10.0 / 13);
    EXPECT_EQ(finish_s({4995, 5, 2500, 5000}), 3);
    EXPECT_EQ(finish_s({0, 2500, 4970, 40}), -1);
    EXPECT_EQ(finish_s({0, 2500, 5009, 3}), -1);
    EXPECT_EQ(finish_s({0, -1, 4990, 3}), -1);
    EXPECT_EQ(finish_s({0, 4990, 3, 4990, 3}), -1);
}

TEST(BestSegments, a_late_brake_that_is_paid_for_behind_the_corner_is_not_the_best) {
    struct Lap {
        double brake_m;
        std::array<double, 4> seconds;
    };
    const auto measured = [](const Lap& lap) {
        MeasuredLap result;
        for (const double seconds : lap.seconds) {
            DrivenSegment driven{.boundaries = {.end_s = seconds}};
            if (result.segments.empty()) driven.observation.brake_onset = {lap.brake_m, 1, 0};
            result.segments.push_back(std::make_shared<const DrivenSegment>(std::move(driven)));
        }
        return result;
    };
    const std::pair<Lap, bool> cases[] = {
        {{125, {9.6, 10.5, 10, 10}}, false},  {{125, {9.6, 10.3, 10.3, 10}}, false},
        {{125, {9.6, 10.1, 10.1, 12}}, true}, {{110, {9.6, 11, 10, 10}}, true},
        {{80, {9.6, 11, 10, 10}}, true},
    };
    for (const auto& [lap, is_best] : cases) {
        BestSegments best;
        best.merge(measured({100, {10, 10, 10, 10}}), 1);
        best.merge(measured(lap), 2);
        EXPECT_EQ(best.slots[0].lap_id, is_best ? 2 : 1) << lap.brake_m << " m, then " << lap.seconds[1];
    }
}

TEST(StoredLap, is_timed_though_the_one_before_it_had_another_length) {
    for (const double last_m : {995, 1052, 940}) {
        std::vector<TelemetryPoint> lap{{0, last_m, 180}};
        for (double metres = 10; metres < 1000; metres += 5) lap.push_back({metres / 50, metres, 180});
        complete_edges(lap, 1000);
        EXPECT_TRUE(lap_line_crossings(lap, 1000)) << last_m;
    }
}

// A lap of 1000 m with one corner
struct Timer : testing::Test {
    LogCapture log;
    SegmentTimer timer;
    std::vector<TimingCorner> corners{{"Turn 1", 1, 300, 400, 500}};
    TelemetryPoint point{0, 995};
    std::int32_t lap = 0;

    Timer() {
        timer.set_layout(corners, 1000);
        std::vector<TelemetryPoint> stored;
        for (double metres = 10; metres < 1000; metres += 5) stored.push_back({metres / 50, metres, 180});
        complete_edges(stored, 1000);
        StoredReference reference{
            1000,
            {7, 20, measure_lap(stored, lap_line_crossings(stored, 1000).value(), timer.segments(), 20)}};
        reference.best.merge(reference.reference.measured.value(), 0);
        timer.take(reference);
        timer.add(point);
        timer.add(point = {0.1, 0});
    }
    std::optional<LapTiming> drive(double seconds, double game_differs_s = 0) {
        for (int step = 1; step <= 200; ++step) {
            timer.add(point = {point.time_s + seconds / 200, 5.0 * (step % 200), 180});
            timer.add(point);  // the game's clock stands still
            if (step == 199) timer.lap_ended(++lap, seconds + game_differs_s);
            if (auto timing = timer.time_finished_lap()) return timing;
        }
        return std::nullopt;
    }
};

TEST_F(Timer, only_a_clean_lap_improves_the_best_segments) {
    EXPECT_NEAR(drive(19).value().sum_s, -1, 1e-6);
    EXPECT_NEAR(drive(19).value().sum_s, -1, 1e-6);
    timer.lap_was_clean(lap, 42);
    const LapTiming timing = drive(20).value();
    EXPECT_NEAR(timing.sum_s, 1, 1e-6);
    EXPECT_EQ(timing.segments[0].reference_lap, 42);
}

TEST_F(Timer, a_loss_is_repeated_from_the_third_lap_that_is_sure_of_its_line) {
    EXPECT_FALSE(drive(21).value().segments[0].repeated);
    EXPECT_FALSE(drive(21, 0.06).value().segments[0].reliable);
    EXPECT_FALSE(drive(21).value().segments[0].repeated);
    EXPECT_TRUE(drive(21).value().segments[0].repeated);
}

TEST_F(Timer, a_reference_without_times_does_not_take_the_place_of_one_with_them) {
    timer.take({1000, {8, 19}});
    EXPECT_EQ(timer.reference_lap_id(), 7);
    EXPECT_TRUE(drive(20));
}

TEST_F(Timer, a_new_name_costs_nothing_and_a_moved_boundary_everything) {
    corners[0].name = "Hairpin";
    EXPECT_FALSE(timer.set_layout(corners, 1000));
    EXPECT_EQ(drive(20).value().segments[0].segment.name, "Hairpin");
    corners[0].exit_m = 510;
    EXPECT_TRUE(timer.set_layout(corners, 1000));
    EXPECT_FALSE(drive(20));
    EXPECT_TRUE(log.has("[SEGMENTS] lap=2 unavailable: no reference lap"));
}

}
}
