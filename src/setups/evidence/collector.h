#pragma once
#include "setups/evidence/activations.h"
#include "setups/evidence/bump_stops.h"
#include "setups/evidence/drag_limit.h"
#include "setups/evidence/driving_statistics.h"
#include "setups/evidence/lockups.h"
#include "setups/evidence/slip_balance.h"
#include "setups/evidence/static_travel.h"

namespace setups::evidence {

// Since the car last stood in its box.
struct Stint {
    EventCounts events;
    DragLimit straights;
    Bottoming bottoming;
    float max_lateral_g = 0, max_braking_g = 0;
    PerAxle<float> ride_height_mm{};  // the last that were told, as the levels
    std::int32_t tc_level = 0, abs_level = 0;

    std::uint32_t laps = 0;
    float top_speed = 0;
    std::uint32_t ticks = 0, flat_out_ticks = 0;  // after its first lap

    [[nodiscard]] float flat_out_fraction() const {
        return static_cast<float>(flat_out_ticks) / static_cast<float>(std::max(ticks, 1U));
    }
};

struct LapEvidence {
    EventCounts events;
    Transients transients;
    float max_lateral_g = 0, max_braking_g = 0;
};

// All detectors, for one car on one track. One thread owns it; it allocates only to log.
class Collector {
public:
    void see(const telemetry::TelemetryData& frame, names::GameKind game, double now);
    // What has happened since the lap before.
    [[nodiscard]] LapEvidence finish_lap();
    void new_session();

    [[nodiscard]] const Stint& stint() const { return stint_; }
    // Of this lap; of the one before while this is too young to tell.
    [[nodiscard]] Transients transients() const;
    [[nodiscard]] const BottomingLimits& bottoming_limits() const { return limits_; }
    [[nodiscard]] std::optional<float> slip_threshold() const { return slip_balance_.threshold(); }

    BumpStops bump_stops;

private:
    void stop_in_box();
    void note_readings(const Moment& moment);

    Stint stint_;
    EventCounts events_before_lap_;
    Transients lap_before_;
    BottomingLimits limits_;
    std::optional<std::int32_t> lap_;
    bool was_in_box_ = false;

    Activations activations_;
    StaticTravel static_travel_;
    SlipBalance slip_balance_;
    Lockups lockups_;
    DrivingStatistics statistics_;
};

}
