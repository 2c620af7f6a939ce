#pragma once
#include "database/database.h"

namespace database {

extern const Sql brake_points_tables;

// Where the pedal went down, and where it came up again after a real braking. Distances are metres along the
// lap, speeds km/h, pedals 0 to 1.

struct BrakePointRow {
    float distance = 0;
    float speed = 0;
    float brake_pressure = 0;
};
constexpr auto description(Of<BrakePointRow>) {
    using B = BrakePointRow;
    return record("BrakePointRow", field<&B::distance>(), field<&B::speed>(), field<&B::brake_pressure>());
}
Result<> insert_brake_point(Database& db, std::int64_t lap_id, const BrakePointRow& point);

struct LapBrakePoints {
    std::vector<BrakePointRow> points;     // by distance
    std::optional<float> polling_rate_hz;  // at which the session was driven
};
Result<LapBrakePoints> get_brake_points(Database& db, std::int64_t lap_id);

struct BrakeReleaseRow {
    float distance = 0;
    float speed = 0;
    float peak_pressure = 0;
    double brake_duration = 0;  // seconds; 0 when its beginning was missed
};
constexpr auto description(Of<BrakeReleaseRow>) {
    using B = BrakeReleaseRow;
    return record("BrakeReleaseRow", field<&B::distance>(), field<&B::speed>(), field<&B::peak_pressure>(),
                  field<&B::brake_duration>());
}
Result<> insert_brake_release_point(Database& db, std::int64_t lap_id, const BrakeReleaseRow& point);

}
