#pragma once
#include "telemetry/ams2/page.h"
#include "telemetry/ams2/sector_times.h"
#include "telemetry/frame/telemetry_data.h"

namespace telemetry::ams2 {

[[nodiscard]] SectorTimes::Moment sector_moment(Fields published);

// All but the time and the other cars.
[[nodiscard]] TelemetryData car_frame(Fields published, const SectorTimes& sectors);

}
