#pragma once
#include "coaching/queue/reference_times.h"
#include "telemetry/frame/telemetry_data.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace coaching {

// A lap to compare with: how fast the car was and where, at every fifth metre. Built once and then only read.
// Distances are metres along the lap, speeds km/h. Up to 25 m before and behind the lap may be asked for,
// too.
class ReferenceTrace {
public:
    // None: the lap has too few samples.
    static std::optional<ReferenceTrace> build(std::span<const telemetry::TelemetryData> lap, float length,
                                               std::int64_t lap_id);
    struct Sample {
        float distance = 0, speed = 0;
        std::optional<telemetry::Vec3> position;
    };
    // The same without kerbs
    static std::optional<ReferenceTrace> of_samples(std::span<const Sample> lap, float length,
                                                    std::int64_t lap_id);

    [[nodiscard]] std::int64_t lap_id() const { return lap_id_; }
    [[nodiscard]] float length() const { return length_; }
    [[nodiscard]] float largest_gap() const { return largest_gap_; }  // between two samples
    [[nodiscard]] float uncovered() const;                            // metres of the lap without samples

    [[nodiscard]] std::optional<float> speed_at(float distance) const;

    // 1/m, whichever way it bends
    [[nodiscard]] std::optional<float> curvature_at(float distance) const;
    // ... positive towards the side of a positive lateral_offset
    [[nodiscard]] std::optional<float> signed_curvature_at(float distance) const;
    [[nodiscard]] std::optional<float> sharpest_ahead(float distance, float span) const;
    // Metres to the side of the line; the sign tells which side.
    [[nodiscard]] std::optional<float> lateral_offset(const telemetry::Vec3& position, float distance) const;
    // Whether the line bends there with a radius of 500 m or less.
    [[nodiscard]] bool is_curved_at(const telemetry::Vec3& position, float distance) const;

    // Added up from the speeds. None when some are missing.
    [[nodiscard]] const std::optional<ReferenceTimes>& times() const { return times_; }
    // By the game's clock, if the samples have one: what a lap in progress is compared with.
    [[nodiscard]] const std::optional<ReferenceTimes>& times_by_clock() const {
        return times_by_clock_ ? times_by_clock_ : times_;
    }

private:
    using Plane = std::array<float, 2>;
    [[nodiscard]] bool is_on_lap(float distance) const;
    [[nodiscard]] std::size_t station(float distance) const;
    // A place on the ground; none where the trace has no position.
    [[nodiscard]] std::optional<Plane> place(std::size_t station) const;
    [[nodiscard]] Plane on_ground(const telemetry::Vec3& position) const {
        return {position[axes_[0]], position[axes_[1]]};
    }
    void set_positions(std::vector<telemetry::Vec3> positions);
    [[nodiscard]] std::optional<ReferenceTimes> find_times() const;

    std::vector<float> speeds_;               // by station; not a number where there is no sample
    std::vector<telemetry::Vec3> positions_;  // the same; empty when too few samples tell them
    std::array<std::size_t, 2> axes_{0, 2};   // those along the ground: some games have another one point up
    std::optional<ReferenceTimes> times_, times_by_clock_;
    std::int64_t lap_id_ = 0;
    float length_ = 0, largest_gap_ = 0;
};

}
