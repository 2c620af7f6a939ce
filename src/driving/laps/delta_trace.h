#pragma once
#include "database/reports/delta_trace.h"

class Texts;

namespace driving {

struct DeltaTracePoint {
    double distance = 0;                     // m
    double cumulative_delta = 0;             // s behind the reference
    double speed_current = 0, speed_pb = 0;  // km/h
};
constexpr auto description(Of<DeltaTracePoint>) {
    using R = DeltaTracePoint;
    return record("DeltaTracePoint", field<&R::distance>(), field<&R::cumulative_delta>(),
                  field<&R::speed_current>(), field<&R::speed_pb>());
}

struct CriticalPoint {
    double distance = 0;
    double delta = 0;  // s lost or gained over the last 50 m, without a sign
    std::string description;
};
constexpr auto description(Of<CriticalPoint>) {
    using R = CriticalPoint;
    return record("CriticalPoint", field<&R::distance>(), field<&R::delta>(), field<&R::description>());
}

// Where a stored lap lost and gained its time, for the pages.
struct DeltaTraceData {
    std::int64_t lap_id = 0;
    std::int64_t pb_lap_id = 0;  // the reference, whichever lap that is
    double pb_lap_time = 0;      // s
    std::vector<DeltaTracePoint> points;
    double total_delta = 0;
    std::vector<CriticalPoint> critical_losses, critical_gains;  // the largest first
};
constexpr auto description(Of<DeltaTraceData>) {
    using R = DeltaTraceData;
    return record("DeltaTraceData", field<&R::lap_id>(), field<&R::pb_lap_id>(), field<&R::pb_lap_time>(),
                  field<&R::points>(), field<&R::total_delta>(), field<&R::critical_losses>(),
                  field<&R::critical_gains>());
}
[[nodiscard]] std::optional<DeltaTraceData> delta_trace(std::int64_t lap_id,
                                                        const database::DeltaTraces& traces,
                                                        const Texts& texts);

}
