#pragma once
#include "names/corner.h"
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <limits>
#include <optional>

namespace driving {

enum class CornerPhase : std::uint8_t { approach, entry, apex, exit };
[[nodiscard]] CornerPhase corner_phase(const names::CornerDefinition& corner, float distance);

// How a corner is being driven: one record from the approach until the car has left it. Speeds are km/h,
// distances metres along the lap, times those of the game's clock.
struct CornerSampler {
    explicit CornerSampler(names::CornerDefinition corner) : corner(std::move(corner)) {}
    void add(const telemetry::TelemetryData& frame);

    [[nodiscard]] bool is_driven_through() const {
        return entry_time && apex_time && samples >= 5 && entry_speed > 0
               && lowest_speed < std::numeric_limits<float>::max();
    }
    [[nodiscard]] double seconds() const { return entry_time && exit_time ? *exit_time - *entry_time : 0; }
    [[nodiscard]] double seconds_behind_apex() const {
        return apex_time && exit_time ? *exit_time - *apex_time : 0;
    }

    names::CornerDefinition corner;
    std::uint32_t samples = 0;
    bool lap_invalid = false;
    float entry_speed = 0, exit_speed = 0;
    float lowest_speed = std::numeric_limits<float>::max();
    std::optional<double> entry_time, apex_time, exit_time;
    std::optional<float> brake_point, apex_distance;
    std::optional<std::uint8_t> gear_at_apex;
    std::uint32_t tc_samples = 0, abs_samples = 0;  // in which it was at work
    bool knows_tc = true;                           // in all samples

    // Of the load on the front axle, as a share of all
    double front_share_sum = 0, front_share_squares = 0;
    std::uint32_t front_share_samples = 0;
    double slip_balance_sum = 0;  // rear minus front

private:
    void note_lowest_speed(const telemetry::TelemetryData& frame);
    void note_brake(const telemetry::TelemetryData& frame, CornerPhase phase);
    void note_balance(const telemetry::TelemetryData& frame);
    bool braking_ = false;
    float pressed_at_ = 0, hardest_ = 0;  // the brake last, and from the brake point on
};

}
