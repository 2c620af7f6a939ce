/*
 * Holds the figures an overlay shows about the lap being driven. The constexpr description beside
 * each struct lists its fields and is chosen by overload on Of<T>, so a field added to the struct
 * is in the record only when it is listed there too. LiveDelta keeps state between ticks: step
 * takes in the Moment and changes it, while ms and delta are const and read what it left, so step
 * comes first. The free functions take the Moment alone.
 */
#pragma once
#include "overlays/feeds/moment.h"

#include <memory>

namespace coaching {
class ReferenceTrace;
struct ReferenceTimes;
}

// The lap that is being driven: against the best one, and corner by corner.
namespace overlays {

// Cut into 50 equal pieces, a lap would have its first point at x 0.01 and its last at 0.99, never
// on the line itself.
struct DeltaPoint {
    float x = 0;  // the middle of a piece of the lap, 0 to 1
    float y = 0;  // s lost in it
};
constexpr auto description(Of<DeltaPoint>) {
    using R = DeltaPoint;
    return record("DeltaPoint", field<&R::x>(), field<&R::y>());
}

struct LiveDeltaData {
    std::int32_t delta_ms = 0;
    bool slower = false, valid = false;
    std::int32_t current_lap_ms = 0;  // 0 in a window, see drawn.h
    std::optional<std::int32_t> best_lap_ms;
    std::vector<DeltaPoint> points;
};
constexpr auto description(Of<LiveDeltaData>) {
    using R = LiveDeltaData;
    return record("LiveDeltaData", field<&R::delta_ms>(), field<&R::slower>(), field<&R::valid>(),
                  field<&R::current_lap_ms>(), field<&R::best_lap_ms>(), field<&R::points>());
}

// With a best of 30,000 and a new time of 29,800 the sector was 200 ms quicker; were the best
// replaced first, the difference would be 0.
struct SectorTimes {
    std::optional<std::int32_t> time_ms;
    std::optional<std::int32_t> best_ms;  // before that time was set
};
constexpr auto description(Of<SectorTimes>) {
    using R = SectorTimes;
    return record("SectorTimes", field<&R::time_ms>(), field<&R::best_ms>());
}

struct SectorComparisonData {
    std::int32_t current = 0;
    std::vector<SectorTimes> sectors;
};
constexpr auto description(Of<SectorComparisonData>) {
    using R = SectorComparisonData;
    return record("SectorComparisonData", field<&R::current>(), field<&R::sectors>());
}

struct CornerNameData {
    std::uint8_t number = 0;
    std::string name;
};
constexpr auto description(Of<CornerNameData>) {
    using R = CornerNameData;
    return record("CornerNameData", field<&R::number>(), field<&R::name>());
}

struct CornerApproachData {
    std::uint8_t number = 0;
    std::string name;
    float distance_m = 0;
    std::optional<float> apex_speed;
    std::optional<std::uint8_t> gear;
};
constexpr auto description(Of<CornerApproachData>) {
    using R = CornerApproachData;
    return record("CornerApproachData", field<&R::number>(), field<&R::name>(), field<&R::distance_m>(),
                  field<&R::apex_speed>(), field<&R::gear>());
}

struct BrakePointData {
    float distance_m = 0;
    std::optional<float> last_offset_m;  // positive: later than on the best lap
};
constexpr auto description(Of<BrakePointData>) {
    using R = BrakePointData;
    return record("BrakePointData", field<&R::distance_m>(), field<&R::last_offset_m>());
}

class LiveDelta {
public:
    void step(const Moment& now);
    // Empty until a step has set it, which is not the same as a delta of 0.
    [[nodiscard]] std::optional<std::int32_t> ms() const { return ms_; }
    [[nodiscard]] std::optional<LiveDeltaData> delta(const Moment& now) const;

private:
    void follow_start(const telemetry::TelemetryData& frame, float lap_length);
    std::optional<std::int32_t> measure(const Moment& now);

    std::optional<std::int32_t> ms_;
    std::vector<float> at_piece_starts_;  // s
    float distance_ = 0;
    // A float counts single milliseconds only up to 16,777,216, some 4 h 40 min; a double goes far
    // beyond that.
    double clock_at_start_ms_ = 0;  // that of the distance
};

[[nodiscard]] std::optional<SectorComparisonData> sector_comparison(const Moment& now);
[[nodiscard]] std::optional<CornerNameData> corner_name(const Moment& now);
[[nodiscard]] std::optional<CornerApproachData> corner_approach(const Moment& now);
[[nodiscard]] std::optional<BrakePointData> brake_point_marker(const Moment& now);

}
