#pragma once
#include "coaching/queue/reference_times.h"
#include "coaching/segments/segment.h"

// When a lap was where, from its samples.
namespace coaching {

inline constexpr double widest_gap_m = 50;       // between two samples of a lap that is timed
inline constexpr double length_tolerance_m = 8;  // by which a game's lap may differ from the known one

struct LineCrossings {
    double start_s = 0, finish_s = 0;
};
// When the car was at the line between two samples on either side of it. None: they lie too far apart.
[[nodiscard]] std::optional<double> crossing_time(const TelemetryPoint& before, const TelemetryPoint& after,
                                                  double length_m);
// None unless the samples are sound and cross the line exactly twice.
[[nodiscard]] std::optional<LineCrossings> lap_line_crossings(Points lap, double length_m);
// The length of the lap that ended between two samples. None: none did.
[[nodiscard]] std::optional<double> length_at_wrap(const TelemetryPoint& before, const TelemetryPoint& after);

// Seconds since the line at each distance. None: there is a gap.
[[nodiscard]] std::optional<ReferenceTimes> lap_profile(Points lap, const LineCrossings& line,
                                                        double length_m);

// When the car passed the four places of a segment
struct BoundaryTimes {
    double start_s = 0, entry_s = 0, apex_s = 0, end_s = 0;
    double way_out_s = 0;  // not before the end

    [[nodiscard]] double seconds() const { return end_s - start_s; }
    [[nodiscard]] std::array<double, 4> all() const { return {start_s, entry_s, apex_s, end_s}; }
};
[[nodiscard]] BoundaryTimes segment_boundary_times(const Segment& segment, const ReferenceTimes& profile);

// A stored lap begins and ends a few metres from the line: its first and last speed take it there.
void complete_edges(std::vector<TelemetryPoint>& lap, double length_m);

}
