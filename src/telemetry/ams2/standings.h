/*
 * Declares the standings, which turn a published page into opponents and gaps. They hold state
 * between frames, so one object has to see the frames of a session in order and be reset before
 * the next.
 */
#pragma once
#include "base/clock.h"
#include "telemetry/ams2/page.h"
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/shared/gap_smoother.h"
#include "telemetry/shared/gap_tracker.h"

#include <optional>
#include <string>
#include <vector>

namespace telemetry::ams2 {

// The other cars, and the gaps between all of them.
class Standings {
public:
    void fill(TelemetryData& frame, Fields published, Instant now);
    // Drops the yardstick lap, the tracker's passing times and the smoother's values together, so
    // that none of them outlives the others.
    void reset() { *this = {}; }

private:
    struct Car {
        // The place in the game's arrays, and through id() also the key in tracker and smoother.
        std::size_t index;
        Fields entry;
        float lap_fraction;
        std::string name;
        [[nodiscard]] std::uint16_t id() const { return static_cast<std::uint16_t>(index); }
        // Progress as one number: a quarter of the way round lap 5 is 5.25. A double keeps the
        // fraction fine on high laps.
        [[nodiscard]] double laps() const { return entry[participant::lap] + double{lap_fraction}; }
    };
    static std::string own_name(const std::string& name, const std::vector<Car>& others);
    void take_lap_time(const std::vector<Car>& cars, const PerCar<float>& fastest_laps);
    [[nodiscard]] std::optional<float> seconds_of(double laps) const;
    [[nodiscard]] OpponentData opponent(const Car& car, const Car& viewed, Fields published) const;
    [[nodiscard]] std::optional<float> gap(const Car* behind, const Car* ahead, double clock) const;
    [[nodiscard]] std::optional<std::int32_t> gap_to_front(const Car& car, const Car* front, Fields page,
                                                           double clock) const;
    std::optional<std::int32_t> delta_to_leader(const Car& car, const Car* leader, double clock, Instant now);

    std::optional<float> lap_time_;  // s
    GapTracker tracker_;
    GapSmoother smoother_;
};

}
