#include "driving/coached_step.h"
#include "telemetry/frame/session_codes.h"

namespace {

// In one corner he is off the throttle on two laps, and far slower.
struct UnderYellow : CoachedStep {
    void lift_on_two_laps(bool is_flagged) {
        double lost_s = 0;
        drive(simulator::Drive({.kind = simulator::Kind::practice, .cars = 1, .laps = 6}), [&] {
            const auto& corners = coaching_state.live_track.get()->corners->corners;
            const bool is_there = (frame.lap_number == 4 || frame.lap_number == 5) && corners.size() > 9
                                  && frame.distance >= static_cast<float>(corners[9].distance_entry) - 150
                                  && frame.distance <= static_cast<float>(corners[9].distance_exit);
            if (is_there) {
                lost_s += 0.015;
                frame.throttle = 0;
                frame.speed *= 0.7F;
                if (is_flagged) frame.session.flag_status = telemetry::flag_status::yellow;
            }
            frame.timestamp += lost_s;
        });
    }
    // By the corner coach, of that corner
    [[nodiscard]] std::vector<std::string> told() const {
        const std::string& corner = coaching_state.live_track.get()->corners->corners[9].corner_name;
        std::vector<std::string> lines;
        for (const coaching::Tip& tip : queued)
            if (tip.category.starts_with("loop_") && tip.corner_label == corner) lines.push_back(tip.text);
        return lines;
    }
};

TEST_F(UnderYellow, who_lifts_without_a_flag_is_told) {
    lift_on_two_laps(false);
    EXPECT_NE(told(), std::vector<std::string>{});
}

TEST_F(UnderYellow, who_lifts_for_one_is_not) {
    lift_on_two_laps(true);
    EXPECT_EQ(told(), std::vector<std::string>{});
}

}
