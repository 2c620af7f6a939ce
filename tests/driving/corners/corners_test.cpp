/*
 * Tests how corners are found in a lap, how a single pass through one is measured and scored, and
 * how the stored list of a track changes. The first tests feed hand-made frames straight to the
 * sampler, the scores and the detection. Those on the Corners fixture drive whole simulated laps
 * into a store, often after putting known corners there, and then read tables, live state and log.
 * A hook may change each simulated frame before the step sees it, which is how rain, spins, fights
 * and the safety car come about.
 */
#include "database/corners/corner_lists.h"
#include "driving/corners/corner_sampler.h"
#include "driving/corners/detection.h"
#include "driving/corners/live_corners.h"
#include "driving/driven_step.h"
#include "driving/tick_maker.h"

using namespace driving;

namespace {

// The apex is put halfway, in whole metres: 300 and 420 give 360.
names::CornerDefinition corner(std::uint8_t number, std::uint32_t entry, std::uint32_t exit) {
    return {.corner_number = number,
            .corner_name = "Turn " + std::to_string(number),
            .distance_entry = entry,
            .distance_apex = (entry + exit) / 2,
            .distance_exit = exit};
}

// Where the simulated circuit bends most, to the right or (below 0) to the left
constexpr std::array<int, 17> apexes{360,   -1060, 1153,  -1240, 2412, -2482, 2618, 3028, -3240,
                                     -3822, 4505,  -4630, 4929,  5120, -6195, 6735, -6786};

// Both the store and the simulated laps go by the track "spa" and the game "acc", so what know()
// saves is what the drive finds.
struct Corners : DrivenStep {
    static inline const simulator::Drive practice{{.kind = simulator::Kind::practice, .cars = 1, .laps = 3}};

    void know(const std::vector<names::CornerDefinition>& corners) {
        // A failed ASSERT leaves just this function; the test that called it goes on.
        ASSERT_TRUE(save_learned_corners(*store.lock(), {{"spa"}, std::nullopt, "acc"}, corners, 7004));
    }
};

TEST(CornerSampler, a_second_application_on_the_approach_moves_the_brake_point) {
    CornerSampler pass(corner(1, 300, 420));
    for (float metres = 200; metres < 420; metres += 5) {
        telemetry::TelemetryData frame{.distance = metres, .speed = 150};
        // Three applications: one frame at 210, a long one from 260 to 300, and one frame at 320.
        // The second replaces the first as both lie before the entry at 300; the third comes
        // behind the entry and changes nothing.
        frame.brake = metres == 210 || (metres >= 260 && metres < 305) || metres == 320 ? 0.8F : 0;
        pass.add(frame);
    }
    EXPECT_EQ(pass.brake_point, 260);
}

TEST(CornerSampler, a_dab_on_the_approach_is_no_brake_point) {
    const auto brake_point = [](float dab) {
        CornerSampler pass(corner(1, 300, 420));
        for (float metres = 200; metres < 420; metres += 5) {
            telemetry::TelemetryData frame{.distance = metres, .speed = 150};
            // The dab is one frame at 240. The real braking starts with 0.4 at 310 and rises to
            // 0.8 from 315 on, and its point is where it starts, not where it is hardest. A dab of
            // 0.3 is passed over, while one of 0.6 counts and keeps the point at 240.
            frame.brake = metres == 240                  ? dab
                          : metres == 310                ? 0.4F
                          : metres > 310 && metres < 340 ? 0.8F
                                                         : 0;
            pass.add(frame);
        }
        return pass.brake_point;
    };
    EXPECT_EQ(brake_point(0.3F), 310);
    EXPECT_EQ(brake_point(0.6F), 240);
}

TEST(CornerSampler, a_corner_that_ends_before_its_apex_was_not_driven) {
    CornerSampler pass(corner(1, 300, 420));
    // The end is exclusive: the first call stops at 350, short of the apex at 360, and the second
    // goes on from 355 without a gap.
    const auto drive = [&](float from, float to) {
        for (float metres = from; metres < to; metres += 5) pass.add({.distance = metres, .speed = 150});
    };
    drive(250, 355);
    EXPECT_FALSE(pass.is_driven_through()) << "a game takes the car away behind the flag";
    drive(355, 430);
    EXPECT_TRUE(pass.is_driven_through());
}

TEST(CornerScores, go_by_the_best_pass_in_the_same_weather) {
    TickMaker on;
    const auto list = std::make_shared<CornerList>();
    list->corners = {corner(1, 300, 420)};
    on.tick.corners = list;
    DrivenCorners corners;
    // Drives one lap up to the moment the corner is judged and returns the time lost there. The
    // weather changes at 100 m, after the lap has begun but before the corner at 300.
    const auto loss = [&](double seconds, bool is_wet) {
        on.tick.corner = nullptr;
        for (float metres = 0; metres < 600 && !on.tick.corner; metres += 5) {
            if (metres == 100) on.tick.wet = is_wet;
            on.frame.distance = metres;
            on.frame.speed = 150;
            // The corner is 120 m long and a step is 5 m, so the 24 steps through it take the
            // given seconds. The timestamp runs on from lap to lap.
            on.frame.timestamp += seconds * 5 / 120;
            follow_corners(corners, on.tick);
        }
        corners.begin_lap(false);
        // -100 stands for a corner that was not judged at all, so that it cannot be mistaken for
        // the empty loss of a pass without a reference.
        return on.tick.corner ? on.tick.corner->loss : -100;
    };
    // The dry reference is 5 s and the wet one 7 s. The first pass after each change of weather
    // gets no loss, and the 5.5 s in fresh rain do not become the wet reference, else 7 s would
    // show a loss of 1.5. Both references outlast the weather between: 5.5 is compared with 5, and
    // 7.2 with 7.
    EXPECT_EQ(loss(5, false), std::nullopt);
    EXPECT_EQ(loss(5.5, true), std::nullopt) << "it has just begun to rain";
    EXPECT_EQ(loss(7, true), std::nullopt) << "the road was still dry";
    EXPECT_NEAR(loss(7.5, true).value_or(-1), 0.5, 1e-3);
    EXPECT_EQ(loss(6, false), std::nullopt) << "the road is still damp";
    EXPECT_NEAR(loss(5.5, false).value_or(-1), 0.5, 1e-3);
    EXPECT_EQ(loss(6, true), std::nullopt);
    EXPECT_NEAR(loss(7.2, true).value_or(-1), 0.2, 1e-3) << "the next shower";
}

TEST(LearnedCorners, are_slow_below_80_and_fast_from_130) {
    using enum names::CornerType;
    for (const auto& [apex_speed, type] : {std::pair(79.0F, slow), {129.0F, medium}, {135.0F, fast}}) {
        std::vector<telemetry::TelemetryData> lap(400);
        for (std::size_t i = 0; i < lap.size(); ++i) {
            // A triangle that is 1 at frame 200 and 0 from 25 frames away, which is 125 m to each
            // side. Speed, lateral force and steering all follow it, so the lap has exactly one
            // bend, with its lowest speed at the apex.
            const float bend = std::max(1 - std::fabs(static_cast<float>(i) - 200) / 25, 0.0F);
            lap[i].timestamp = static_cast<double>(i) / 10;
            lap[i].distance = static_cast<float>(i) * 5;
            lap[i].speed = std::lerp(220.0F, apex_speed, bend);
            lap[i].g_lat = 2 * bend;
            lap[i].steer_angle = 90 * bend;
        }
        const auto found = detect_corners(lap);
        ASSERT_EQ(found.size(), 1U) << apex_speed;
        EXPECT_EQ(found[0].corner_type, type) << apex_speed;
    }
}

// The place on the lap may turn some frames behind the line.
TEST(LearnedCorners, a_lap_begins_at_the_line_however_short_it_is) {
    for (const float length : {850.0F, 7004.0F}) {
        // Two frames from the end of the track stand before the first one behind the line.
        // Whatever becomes of them, the lap has to start at 5 m.
        std::vector<telemetry::TelemetryData> lap{{.distance = length - 9}, {.distance = length - 2}};
        for (float metres = 5; metres < length; metres += 7) lap.push_back({.distance = metres});
        EXPECT_EQ(in_one_turn(lap).front().distance, 5) << length;
    }
}

TEST_F(Corners, every_pass_is_judged_and_stored) {
    know({corner(1, 300, 420), corner(2, 430, 600), corner(3, 2400, 2600)});
    drive(practice);
    using Row = std::tuple<int, int>;
    // The third known corner has its apex at 2500, and the closest entry of apexes is the sixth,
    // 2482. The live score below still carries the number 3.
    EXPECT_EQ((all<int, int>("SELECT lap_id, corner_number FROM corner_performance WHERE entry_speed > 0 "
                             "AND time_in_corner > 0 AND exit_speed > 0 ORDER BY id LIMIT 6")),
              (std::vector<Row>{{2, 1}, {2, 2}, {2, 6}, {3, 1}, {3, 2}, {3, 6}}))
        << "the third one is the sixth of those that were learned since";
    const auto score = coaching_state.corner_score.get();
    ASSERT_TRUE(*score);
    EXPECT_EQ((*score)->corner_number, 3);
    EXPECT_NEAR((*score)->score, 10, 0.5);
    EXPECT_TRUE(log.has(
        "L3 corner gate shut on lap 2 - phase_events=10 not_hotlap=0 in_battle=0 out_lap=0 in_pit=0 "));
}

TEST_F(Corners, half_a_pass_before_a_fight_is_none) {
    know({corner(1, 300, 420), corner(2, 2400, 2600)});
    drive(practice, [this] {
        frame.session.session_type = telemetry::session_type::race;
        frame.opponents.player_position = 2;
        // The car behind closes up at 340 m, inside the first corner but before its apex at 360,
        // and the gap is left alone again long before the second corner at 2400.
        if (frame.distance > 340 && frame.distance < 1000) frame.opponents.gap_to_behind = 0.2F;
    });
    EXPECT_EQ(all<int>("SELECT DISTINCT corner_number FROM corner_performance"), std::vector<int>{2});
}

TEST_F(Corners, appear_after_the_first_clean_lap) {
    drive(practice);
    const auto list = coaching_state.live_track.get()->corners;
    EXPECT_TRUE(list->learned);
    // Has to stop the test on a mismatch, as the loop uses the same index for both lists.
    ASSERT_EQ(list->corners.size(), apexes.size());
    for (std::size_t i = 0; i < apexes.size(); ++i) {
        const names::CornerDefinition& corner = list->corners[i];
        EXPECT_NEAR(corner.distance_apex, std::abs(apexes[i]), 5);
        EXPECT_EQ(corner.direction,
                  apexes[i] > 0 ? names::CornerDirection::right : names::CornerDirection::left)
            << corner.corner_name;
    }
}

TEST_F(Corners, of_wet_laps_hold_until_the_first_dry_one) {
    constexpr float slower = 0.95F;
    // Reads whatever is stored at the moment of the call, so it serves before and after the dry
    // drive.
    const auto speeds = [this] { return all<float>("SELECT apex_speed FROM learned_corners"); };
    drive(practice, [this] {
        frame.session.wetness = 0.8F;
        frame.speed *= slower;
    });
    const std::vector<float> wet = speeds();
    ASSERT_EQ(wet.size(), apexes.size());
    drive(practice);
    // The wet frames were slowed to 0.95 of the same drive, so dividing by it gives the dry speed.
    // Had the wet corners stayed, the speed would be 5 % too low.
    EXPECT_NEAR(speeds().front(), wet.front() / slower, 1);
}

// The way out of it looks like a corner, and everything behind it would have the wrong number.
TEST_F(Corners, are_not_learned_from_a_lap_with_a_spin) {
    // Returns a hook that slows the car to 10 between 5600 and 5650 m on all laps up to the given
    // one. The number is captured by value because the hook is called after this function has
    // returned.
    const auto spin_until = [this](int last) {
        return [this, last] {
            if (frame.lap_number <= last && frame.distance > 5600 && frame.distance < 5650) frame.speed = 10;
        };
    };
    drive(practice, spin_until(1));
    EXPECT_TRUE(log.has("Learned 17 corners for 'spa' from lap 2")) << log.text();
    // Changes the name of the track alone; the laps are still those of the simulated circuit. With
    // spins up to lap 9 and five laps to drive, there is no lap without one, and yet corners are
    // learned in the end.
    const auto at_imola = [this, spin = spin_until(9)] {
        frame.track = "Imola";
        spin();
    };
    drive(simulator::Drive({.kind = simulator::Kind::practice, .cars = 1, .laps = 5}), at_imola);
    EXPECT_TRUE(log.has("for 'imola' from lap 4")) << "he spins on every lap";
}

TEST_F(Corners, are_not_learned_behind_the_safety_car) {
    drive(practice, [this] {
        // The first lap is the one to be passed over, so the log has to name lap 2 as the source.
        if (frame.lap_number <= 1) frame.session.safety_car_status = telemetry::safety_car::full;
    });
    EXPECT_TRUE(log.has("Learned 17 corners for 'spa' from lap 2")) << log.text();
}

TEST_F(Corners, are_learned_anew_when_three_laps_agree) {
    know({corner(1, 300, 420), corner(2, 2400, 2600)});
    // Three laps are just enough: the first ones merely disagree with the stored two corners, and
    // the change needs all three.
    drive(practice);
    EXPECT_TRUE(log.has("Lap 2 at 'spa' found 17 corners, disagrees with the stored 2"));
    EXPECT_TRUE(log.has("2 corners become 17 (3 of the last 3 laps agree)"));
    EXPECT_EQ(coaching_state.live_track.get()->corners->corners.size(), 17U);
}

TEST_F(Corners, are_forgotten_when_the_fastest_lap_lacks_them_too) {
    std::vector<names::CornerDefinition> corners;
    const auto add = [&](std::uint32_t apex) {
        // The number comes from the size before the push, so it starts at 1. The apexes rise along
        // the lap, and so do the numbers.
        corners.push_back(corner(static_cast<std::uint8_t>(corners.size() + 1), apex - 40, apex + 40));
    };
    for (const int apex : apexes) add(static_cast<std::uint32_t>(std::abs(apex)));
    // An eighteenth corner behind the last real apex at 6786, where the simulated laps have none.
    add(6950);
    know(corners);
    drive(practice);
    EXPECT_TRUE(log.has("18 corners become 17")) << log.text();
}

// Who cools his tires, or drives a slower car, does not turn as hard in each.
TEST_F(Corners, stay_though_slow_laps_show_fewer) {
    drive(practice);
    // Counts the rows of all tracks and cars. The second check therefore also fails if the other
    // car were given a list of its own beside the first.
    const auto learned = [&] { return all<int>("SELECT COUNT(*) FROM learned_corners").front(); };
    ASSERT_EQ(learned(), 17);
    const simulator::Drive slow(
        {.kind = simulator::Kind::practice, .cars = 1, .laps = 5, .players_pace = 1.25});
    drive(slow);
    EXPECT_EQ(learned(), 17) << log.text();
    drive(slow, [this] { frame.car = "a slower one"; });
    EXPECT_EQ(learned(), 17) << log.text();
}

}
