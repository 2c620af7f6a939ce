/*
 * Declares the step from the kept packets to one TelemetryData.
 */
#pragma once
#include "telemetry/f1/packets.h"
#include "telemetry/frame/telemetry_data.h"

namespace telemetry::f1 {

[[nodiscard]] TelemetryData car_frame(const Packets& packets);

}
