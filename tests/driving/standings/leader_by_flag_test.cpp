#include "driving/standings/leader_by_flag.h"

#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

#include <cmath>

namespace driving {
namespace {

// A race over 12 laps, which the leader drives in 100 s each and the second in 103 s.
class Flagged : public testing::Test {
protected:
    std::optional<float> laps_to_go_at(double until) {
        std::optional<float> laps_to_go;
        for (; now < until; now += 0.1) {
            const double own = now / own_lap_s, leader = (now > 600 ? now - stop_s : now) / 100;
            const auto laps_him = [&](double other) {
                const double behind_s = std::remainder(own - other, 1.0) * own_lap_s;
                return other - own > 0.5 && behind_s > 0 && behind_s < 2.5;
            };
            telemetry::TelemetryData frame;
            frame.session.session_type = telemetry::session_type::race;
            frame.session.total_race_laps = 12;
            if (laps_him(leader) || laps_him(now / 103))
                frame.session.flag_status = telemetry::flag_status::blue;
            frame.lap_number = static_cast<std::int32_t>(own) + 1;
            frame.normalized_position = static_cast<float>(own - std::floor(own));
            frame.current_lap_time_ms =
                static_cast<std::int32_t>(*frame.normalized_position * 1000 * own_lap_s);
            const auto pace = static_cast<float>(own_lap_s);
            laps_to_go = end.laps_to_go(frame, pace, watch.step(frame, pace));
        }
        return laps_to_go;
    }

    LeaderByFlag watch;
    RaceEnd end;
    double now = 0, own_lap_s = 125, stop_s = 0;
};

TEST_F(Flagged, who_is_lapped_knows_how_often_he_will_have_been) {
    EXPECT_NEAR(laps_to_go_at(450).value(), 12 - 3.6, 0.01);
    EXPECT_NEAR(laps_to_go_at(550).value(), 10 - 4.4, 0.01);
    EXPECT_NEAR(laps_to_go_at(1150).value(), 10 - 9.2, 0.01);
    EXPECT_FALSE(end.may_last_longer());
}

TEST_F(Flagged, nobody_laps_him_without_a_flag) {
    own_lap_s = 121;
    stop_s = 40;  // that costs the leader his second pass
    EXPECT_NEAR(laps_to_go_at(1100).value(), 10 - 1100 / own_lap_s, 0.01);
    EXPECT_TRUE(end.may_last_longer());
    EXPECT_NEAR(laps_to_go_at(1220).value(), 11 - 1220 / own_lap_s, 0.01);
}

TEST_F(Flagged, who_is_not_lapped_drives_all_laps) {
    own_lap_s = 101;
    EXPECT_NEAR(laps_to_go_at(1111).value(), 1, 0.01);
}

}
}
