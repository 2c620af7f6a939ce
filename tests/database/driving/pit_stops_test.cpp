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
    race({130, 100, 101, -130, -120, 100});
    EXPECT_EQ(loss(), 50);
    race({130, 100, 100, -200, -200, 100});  // as long as a repair
    EXPECT_EQ(loss(), 50);
    race({130, 100, 100, -199, -200, 100});
    race({130, 100, 100, -115, -115, 100}, "lmu");
    EXPECT_EQ(loss(), 199);
}

TEST_F(PitStops, bring_fresh_tyres_whose_worth_shows_after_three) {
    const auto gain = [&] { return estimate_fresh_tyre_gain(db, {"spa"}, {"Porsche 911 GT3 R"}).value(); };
    race({130, 90, 100, 102, 104, -130, -120, 99, 100, 101, 101.5, 103, 100});
    race({130, 102, 102, -130, -120, 100, 100, 100, 102});
    EXPECT_FALSE(gain());
    race({130, 102, -130, -120, 90, 90});  // one lap before says too little
    EXPECT_FALSE(gain());
    race({130, 102, 102, -130, -120, 101, 101});
    EXPECT_EQ(gain()->seconds_per_lap, 2);
    EXPECT_EQ(gain()->laps, 3);
}

}
