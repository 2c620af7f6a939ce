/*
 * Drives a simulated car round a circle and checks where the slowest point of a pass lies beside
 * that of the best lap. One kind of speed profile feeds both sides: best_lap samples it into the
 * reference trace, and pass plays it tick by tick through one corner into Kerbs and then into
 * hits. The results come back as log entries and as the line that lap_summary reads. The reference
 * has to be in place before a pass, which measures its lateral offset on it.
 */
#include "base/log.h"
#include "driving/analyses/corners/apex_hits.h"
#include "driving/analyses/corners/reference_apex.h"
#include "driving/analyses/kerbs/kerbs.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

#include <cmath>
#include <functional>

using namespace driving;

namespace {

using Speeds = std::function<float(float)>;  // by the distance from the corner's entry

// The speed is 100 at the given place and rises by one for every 2 m on both sides, so
// slowest_at(100) gives 150 at the entry and again at the exit, 200 m on.
Speeds slowest_at(float place) {
    return [place](float at) { return 100 + std::fabs(at - place) / 2; };
}
const Speeds flat = [](float) { return 200.0F; };

// A circle with three corners on it, each 200 m long
struct Apexes : testing::Test, TickMaker {
    static constexpr float radius = 240;
    LogCapture log;
    ApexHits hits;

    Apexes() {
        config.levels["3"].enabled = true;
        CornerList list;
        for (std::uint32_t i = 0; i < 3; ++i)
            list.corners.push_back({.corner_number = static_cast<std::uint8_t>(i + 1),
                                    .distance_entry = 100 + 500 * i,
                                    .distance_apex = 200 + 500 * i,
                                    .distance_exit = 300 + 500 * i,
                                    .corner_type = names::CornerType::slow});
        tick.corners = std::make_shared<CornerList>(list);
        frame.lap_number = 2;
        frame.session.session_type = telemetry::session_type::practice;
        frame.kerb_vibration_published = true;
        best_lap(slowest_at(100));
    }
    // The remainder by 500 gives all three corners the same profile: 100, 600 and 1100 m are each
    // 0 m from an entry.
    void place(float distance, const Speeds& speeds, float wide = 0) {
        frame.distance = distance;
        frame.speed = speeds(std::fmod(distance, 500.0F) - 100);
        frame.player_world_position = {(radius + wide) * std::cos(distance / radius), 0,
                                       (radius + wide) * std::sin(distance / radius)};
    }
    void best_lap(const Speeds& speeds) {
        std::vector<telemetry::TelemetryData> lap;
        for (float distance = 0; distance < 1500; ++distance) {
            place(distance, speeds);
            lap.push_back(frame);
        }
        references.trace =
            std::make_shared<coaching::ReferenceTrace>(*coaching::ReferenceTrace::build(lap, 1500, 1));
    }
    // Drives from 100 m before the entry to 2 m past the exit, so that the corner is left within
    // the pass. Steps of 2 m are exact in a float, so at == 200, the apex, is met on exactly one
    // tick.
    void pass(int corner, const Speeds& speeds, float wide = 0, bool takes_kerb = false) {
        wait(50);
        for (float at = 0; at <= 302; at += 2, wait(0.033), ++tick.number) {
            place(500 * static_cast<float>(corner - 1) + at, speeds, wide);
            tick.racing_line_offset =
                references.trace->lateral_offset(*frame.player_world_position, frame.distance);
            frame.g_lat = -1;
            frame.suspension_travel = {20, takes_kerb && at == 200 ? 35.0F : 20.0F, 20, 20};
            analyses.get<Kerbs>().watch(tick);
            ask(hits);
        }
    }
    std::string lap_summary() {
        lines = {};
        hits.lap_done(tick, lines);
        return lines.waiting().empty() ? "" : lines.waiting()[0].line.key;
    }
};

TEST_F(Apexes, of_the_best_lap_are_clear_only_as_one_short_dip) {
    const auto is_clear = [&](const Speeds& speeds) {
        best_lap(speeds);
        return reference_apex(*references.trace, tick.corners->corners[0])->is_clear;
    };
    EXPECT_TRUE(is_clear(slowest_at(100)));
    EXPECT_FALSE(is_clear(flat));
    // The floor of 106 cuts off the dip for 12 m on either side of its lowest point.
    EXPECT_FALSE(is_clear([](float at) { return std::max(slowest_at(100)(at), 106.0F); })) << "a plateau";
    // The dips are at 85 m with 100 and at 115 m with 110, and between them the speed climbs to
    // 135.
    EXPECT_FALSE(is_clear([](float at) {
        return std::min(100 + 2 * std::fabs(at - 85), 110 + 2 * std::fabs(at - 115));
    })) << "a double apex";
}

TEST_F(Apexes, are_hit_within_ten_metres_and_summed_up_after_the_lap) {
    pass(1, slowest_at(108));
    pass(2, slowest_at(88));
    // The speed falls until 300 m from the entry, but the corner ends at 200 m, so its slowest
    // tick is no apex.
    pass(3, slowest_at(300));
    EXPECT_FALSE(log.has("T1: apex"));
    EXPECT_TRUE(log.has("T2: apex 12 m early"));
    EXPECT_FALSE(log.has("T3: apex")) << "still slowing at the exit";
    EXPECT_EQ(lap_summary(), "") << "two passes say nothing";
    pass(1, slowest_at(100));
    pass(2, slowest_at(146), 2);
    EXPECT_TRUE(log.has("T2: apex 46 m late, 2.0m wide of ideal"));
    pass(3, slowest_at(100));
    EXPECT_EQ(lap_summary(), "apex_hit.summary_mid_corner");
    EXPECT_EQ(lines.waiting()[0].line.values[0].value, "Turn 2");
}

TEST_F(Apexes, are_hit_where_the_speed_hardly_changes_for_a_while) {
    // The lowest speed is at 118 m, 18 m behind the best lap's apex, but at 100 m the car is just
    // 0.036 faster. So small a difference must not turn into a miss.
    const Speeds hardly_changing = [](float at) {
        return std::max(slowest_at(100)(at), 110.0F) + std::fabs(at - 118) / 500;
    };
    pass(3, hardly_changing);
    EXPECT_FALSE(log.has("T3: apex"));
}

TEST_F(Apexes, that_are_all_hit_are_praised_once) {
    const auto lap = [&](float apex) {
        for (const int corner : {1, 2, 3}) pass(corner, slowest_at(apex));
        const std::string heard = lap_summary();
        if (!heard.empty()) take(lines.waiting()[0], hits);
        return heard;
    };
    EXPECT_EQ(lap(100), "apex_hit.summary_high");
    EXPECT_EQ(lap(100), "");
    EXPECT_EQ(lap(146), "apex_hit.summary_low");
    EXPECT_EQ(lap(100), "apex_hit.summary_high") << "again";
    tick.held_up = true;
    EXPECT_EQ(lap(146), "") << "so the car ahead takes them";
    tick.held_up = false;
    frame.session.session_type.reset();
    EXPECT_EQ(lap(146), "") << "it may be a race";
}

TEST_F(Apexes, of_a_flat_corner_are_its_inside_kerb_once_the_driver_takes_it) {
    best_lap(flat);
    // One pass of three on the kerb is too few to learn from, and two of four are enough.
    for (const bool takes_kerb : {true, false, false}) pass(1, flat, 0, takes_kerb);
    EXPECT_FALSE(log.has("learned as kerbed"));
    pass(1, flat, 0, true);
    EXPECT_TRUE(log.has("learned as kerbed: 2/4"));
}

}
