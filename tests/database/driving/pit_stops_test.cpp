/*
 * Estimates from stored races what a pit stop costs and what fresh tyres gain, and finds the stops
 * made before a restart. The helper race writes a session lap by lap, where two negative times in
 * a row are one stop.
 */
#include "database/driving/pit_stops.h"

#include "database/driving/driver.h"

#include <gmock/gmock.h>

using namespace database;

namespace {

class PitStops : public DrivingTest {
protected:
    // A race; a negative time is a lap that touched the pit lane.
    void race(const std::vector<double>& times, const char* game = "acc") {
        const std::int64_t session = start({.game = game, .type = 10});
        for (std::size_t i = 0; i < times.size(); ++i)
            drive({.session = session,
                   .time = std::abs(times[i]),
                   .number = static_cast<int>(i) + 1,
                   .pits = times[i] < 0});
    }
    std::optional<float> loss() {
        return estimate_pit_lane_loss(db, {"spa"}, {"Porsche 911 GT3 R"}, "acc").value();
    }
};

TEST_F(PitStops, cost_what_their_two_laps_take_longer) {
    EXPECT_EQ(loss(), std::nullopt);
    // The stop took 130 + 120 = 250 against two laps of 100, so it cost 50.
    race({130, 100, 101, -130, -120, 100});
    EXPECT_EQ(loss(), 50);
    race({130, 100, 100, -200, -200, 100});  // as long as a repair
    EXPECT_EQ(loss(), 50);
    // 399 less 200 is 199 and just passes as a stop; the race in another game is ignored.
    race({130, 100, 100, -199, -200, 100});
    race({130, 100, 100, -115, -115, 100}, "lmu");
    EXPECT_EQ(loss(), 199);
}

TEST_F(PitStops, of_a_race_are_known_when_the_program_is_started_again_in_the_middle_of_it) {
    // Each call leaves a new session without laps, which the next search has to pass over; -1
    // stands for no race found.
    const auto before = [&](std::int32_t lap, std::chrono::seconds away) {
        clock.advance(away);
        const auto now = create_session(db, {{"spa"}, {"Porsche 911 GT3 R"}, 10, "acc"}).value();
        const auto found = get_stops_before_restart(db, now, lap).value();
        return found ? std::pair(found->stops, found->stint_began_on) : std::pair(-1, -1);
    };
    using std::chrono::seconds;
    race({130, 100, -130, -120, 100});
    EXPECT_EQ(before(1, seconds(60)), std::pair(-1, -1)) << "another race";
    race({130, 100, -130, -120, 100});
    EXPECT_EQ(before(7, seconds(30)), std::pair(-1, -1)) << "nobody drives a lap in that time";
    race({130, 100, -130, -120, 100});
    // Laps 3 and 4 are one stop, and the new stint began on 4. The 150 s leave time for the lap
    // that was missed.
    EXPECT_EQ(before(7, seconds(150)), std::pair(1, 4));
    EXPECT_EQ(before(7, seconds(20)), std::pair(1, 4)) << "and once more on the same lap";
    race({130, 100, 100});
    EXPECT_EQ(before(4, seconds(40)), std::pair(0, 1));
    race({130, 100, 100});
    EXPECT_EQ(before(4, seconds(86'400)), std::pair(-1, -1)) << "the next day";
}

TEST_F(PitStops, bring_fresh_tyres_whose_worth_shows_after_three) {
    const auto gain = [&] { return estimate_fresh_tyre_gain(db, {"spa"}, {"Porsche 911 GT3 R"}).value(); };
    race({130, 90, 100, 102, 104, -130, -120, 99, 100, 101, 101.5, 103, 100});
    race({130, 102, 102, -130, -120, 100, 100, 100, 102});
    EXPECT_FALSE(gain());
    race({130, 102, -130, -120, 90, 90});  // one lap before says too little
    EXPECT_FALSE(gain());
    // This is the third stop that counts: 102 against 101 gives 1, while the second race gave 102
    // against 100, or 2.
    race({130, 102, 102, -130, -120, 101, 101});
    EXPECT_EQ(gain()->seconds_per_lap, 2);
    EXPECT_EQ(gain()->laps, 3);
}

}
