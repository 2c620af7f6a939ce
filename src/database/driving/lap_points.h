#pragma once
#include "database/database.h"

#include <array>

// As much of a lap's samples as the timing of its corners needs. On a handle with the samples attached.
namespace database {

struct LapPoint {
    double timestamp = 0, distance = 0;
    float speed = 0, brake = 0, throttle = 0, rpms = 0, g_lat = 0;
    std::int32_t gear = 0;
    std::array<std::optional<float>, 3> world;
};
constexpr auto description(Of<LapPoint>) {
    using P = LapPoint;
    return record("LapPoint", field<&P::timestamp>(), field<&P::distance>(), field<&P::speed>(),
                  field<&P::brake>(), field<&P::throttle>(), field<&P::rpms>(), field<&P::g_lat>(),
                  field<&P::gear>(), field<&P::world>());
}

// In the order of their time; `most` below 0: all.
Result<std::vector<LapPoint>> get_lap_points(Database& db, std::int64_t lap_id, std::int64_t most = -1);
Result<std::optional<LapPoint>> get_last_lap_point(Database& db, std::int64_t lap_id);
// Seconds; 0 for a lap that has no time.
Result<std::tuple<double, bool>> get_lap_time_and_wetness(Database& db, std::int64_t lap_id);

}
