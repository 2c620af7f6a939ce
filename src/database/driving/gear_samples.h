#pragma once
#include "database/database.h"

namespace database {

// What the gear coaching learns a car's gears from.
struct GearSampleRow {
    std::int64_t lap_id = 0;
    double timestamp = 0;
    double speed = 0;  // km/h
    double rpms = 0;
    std::int32_t gear = 0;
    std::optional<double> throttle, brake, g_lon, g_lat;
    std::string track_name;
    std::optional<std::string> track_layout;
};
constexpr auto description(Of<GearSampleRow>) {
    using R = GearSampleRow;
    return record("GearSampleRow", field<&R::lap_id>(), field<&R::timestamp>(), field<&R::speed>(),
                  field<&R::rpms>(), field<&R::gear>(), field<&R::throttle>(), field<&R::brake>(),
                  field<&R::g_lon>(), field<&R::g_lat>(), field<&R::track_name>(), field<&R::track_layout>());
}
// Of the newest dry laps of this car in the current game, on whatever track; by lap and time. Needs the
// samples attached.
Result<std::vector<GearSampleRow>> get_gear_learning_samples(Database& db, const CarName& car,
                                                             std::int64_t laps);

}
