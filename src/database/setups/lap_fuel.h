#pragma once
#include "database/database.h"
#include "database/driving/sessions_and_laps.h"

namespace database {

struct LapFuelRow {
    std::int32_t lap_number = 0;
    double lap_time = 0;         // seconds
    std::optional<double> fuel;  // litres: the most that was in the tank
    std::int32_t laps_since_pits = 0;
    std::optional<std::int32_t> track_temp;  // °C
};
constexpr auto description(Of<LapFuelRow>) {
    using R = LapFuelRow;
    return record("LapFuelRow", field<&R::lap_number>(), field<&R::lap_time>(), field<&R::fuel>(),
                  field<&R::laps_since_pits>(), field<&R::track_temp>());
}

// The laps that show a setup's pace: good, without the pit lane, a spin, an off or a hit. Without the samples
// attached they come without fuel.
Result<std::vector<LapFuelRow>> get_session_lap_fuel(Database& db, std::int64_t session_id,
                                                     const LapRange& range = {});

}
