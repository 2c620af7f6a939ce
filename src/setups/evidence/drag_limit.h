#pragma once
#include "setups/evidence/moment.h"

namespace setups::evidence {

// How much of each straight is left when the car has stopped gaining speed.
class DragLimit {
public:
    void see(const Moment& moment);

    [[nodiscard]] std::uint32_t runs() const { return runs_; }
    // Means, 0 without a run: of all straights, and of those on which the car came to its terminal speed
    [[nodiscard]] float wasted_m() const { return wasted_sum_ / static_cast<float>(std::max(runs_, 1U)); }
    [[nodiscard]] float terminal_m() const {
        return wasted_sum_ / static_cast<float>(std::max(plateaus_, 1U));
    }
    [[nodiscard]] float terminal_kmh() const {
        return speed_sum_ / static_cast<float>(std::max(plateaus_, 1U));
    }

private:
    struct Plateau {
        float from_m, kmh;
    };
    // Its metres go on across the line.
    struct Run {
        float from_m = 0, to_m = 0, before_the_line_m = 0;
        std::optional<Plateau> plateau = {};
        float level_from_m = 0;
        std::uint32_t level_ticks = 0, gaining_ticks = 0, lifted_ticks = 0;
        // At the line the distance drops and the lap number rises, but not always in one frame.
        int drops_without_a_lap = 0;
        std::uint32_t unmatched_ticks = 0;
    };

    void follow_gear(const telemetry::TelemetryData& frame);
    [[nodiscard]] bool is_flat_out(const telemetry::TelemetryData& frame) const;
    [[nodiscard]] bool follows_the_road(const Moment& moment, float earlier_m);
    void follow_plateau(const telemetry::TelemetryData& frame);
    void finish();

    std::optional<Run> run_;
    float distance_ = 0;
    std::int32_t gear_ = 0, top_gear_ = 0;
    std::uint32_t ticks_in_gear_ = 0;
    std::uint32_t runs_ = 0, plateaus_ = 0;
    float wasted_sum_ = 0, speed_sum_ = 0;
};

}
