/*
 * Sends simulated practice laps through the whole coaching step and checks which corners are given
 * which cure. The first test drives untouched laps, expects none of four cures and then looks at
 * the steering baseline kept in the store. The second spoils the frames of four corners on the
 * last lap through a callback given to drive(), then looks for each cause in the corner records or
 * the log. within() decides where the callback may interfere.
 */
#include "driving/coached_step.h"
#include "driving/driving_snapshot.h"

#include <cmath>

using enum coaching::LoopAction;
using Corners = std::vector<int>;

namespace {

struct PlantedFaults : CoachedStep {
    // The three laps go with the lap number in within(): with fewer laps no fault would ever be
    // planted.
    static inline const simulator::Drive practice{{.kind = simulator::Kind::practice, .cars = 1, .laps = 3}};

    // On the last lap, between entry and exit
    const names::CornerDefinition* within(int number) {
        // The list is kept in a member because the returned pointer points into it. That pointer
        // is good until the next call, which may put another list in its place. Corner numbers
        // count from 1.
        list = coaching_state.live_track.get()->corners;
        if (frame.lap_number != 3 || std::ssize(list->corners) < number) return nullptr;
        const names::CornerDefinition& corner = list->corners[static_cast<std::size_t>(number - 1)];
        const bool is_in = frame.distance >= static_cast<float>(corner.distance_entry)
                           && frame.distance <= static_cast<float>(corner.distance_exit);
        return is_in ? &corner : nullptr;
    }
    std::shared_ptr<const driving::CornerList> list;
};

TEST_F(PlantedFaults, an_ordinary_practice_has_none_and_leaves_what_is_usual) {
    drive(simulator::Drive({.kind = simulator::Kind::practice, .cars = 1, .laps = 4}));
    for (const auto cure : {brake_then_turn, kerb_softer, gear_lower, one_steering_input})
        EXPECT_EQ(corners_with(cure), Corners{}) << static_cast<int>(cure);
    const auto list = coaching_state.live_track.get()->corners;
    EXPECT_LT(list->corners[0].gear_at_apex, list->corners[2].gear_at_apex) << "a hairpin and a fast bend";
    EXPECT_GE(
        std::get<0>(
            all<int, double>("SELECT sample_count, median_correction_rate FROM steering_baselines").at(0)),
        30);

    // Going to another car and back makes the step look up the baseline again. The other car has
    // no median, and on the return the threshold follows from the 0.5 just written.
    ASSERT_TRUE(store.lock()->run("UPDATE steering_baselines SET median_correction_rate = 0.5"));
    frame.car = "another";
    drive(0.1);
    EXPECT_EQ(coaching_state.driving.get()->steering->median, std::nullopt);
    frame.car = "porsche_992_gt3_r";
    drive(0.1);
    EXPECT_NEAR(coaching_state.driving.get()->steering->threshold, 2.175, 0.001);
}

TEST_F(PlantedFaults, are_on_record_with_their_corners) {
    double lost_s = 0;
    drive(practice, [&] {
        // The loss adds up and shifts all later frames too: after 100 frames in these corners the
        // clock and the lap time are 0.3 s behind. Once lap 3 is over, the loss belongs to the
        // last lap time.
        if (within(14) || within(3) || within(10) || within(5)) lost_s += 0.003;  // each costs time
        frame.timestamp += lost_s;
        (frame.lap_number == 3 ? frame.current_lap_time_ms : frame.last_lap_time_ms) +=
            static_cast<int>(lost_s * 1000);
        frame.car = "a_car_of_which_nothing_is_known";
        if (const auto* corner = within(14);
            corner && std::fabs(frame.distance - float(corner->distance_apex)) < 2) {
            frame.kerb_vibration = 0.5F;
            frame.local_acceleration[1] = 25;
        }
        if (within(3)) {
            frame.gear += 2;
            frame.rpms = 4000;
            frame.throttle = 0.7F;
            frame.brake = 0;
        }
        // Swings the wheel by 30 to either side about twice a second, on top of the steering the
        // corner needs.
        if (within(10)) frame.steer_angle += 30 * std::sin(static_cast<float>(frame.timestamp) * 12);
        if (within(5)) {  // a right-hander, and the car is to the left
            // Shifts the car sideways by 2 whatever its heading, since the squares of sine and
            // cosine add up to 1.
            const float heading = *frame.player_heading;
            (*frame.player_world_position)[0] -= 2 * std::cos(heading);
            (*frame.player_world_position)[2] -= 2 * std::sin(heading);
        }
    });
    EXPECT_EQ(corners_with(kerb_softer), Corners{14});
    EXPECT_EQ(corners_with(gear_lower), Corners{3});
    EXPECT_EQ(corners_with(one_steering_input), Corners{10});
    // The last entry stops at line_, so the log may name any action that begins that way for
    // corner 5.
    for (const char* cause :
         {"corner=Some(14) cause=loop.action.kerb_less", "corner=Some(3) cause=loop.action.gear_lower",
          "corner=Some(10) cause=loop.action.one_steering_input", "corner=Some(5) cause=loop.action.line_"})
        EXPECT_TRUE(log.has(cause)) << cause;
    EXPECT_EQ(coaching_state.driving.get()->kerbs.peak_severity, 1);
}

}
