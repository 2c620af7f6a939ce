/*
 * Declares the step from scene and live values to session context.
 */
#pragma once
#include "telemetry/lmu/rest/live_values.h"
#include "telemetry/lmu/scene.h"

namespace telemetry::lmu {

[[nodiscard]] SessionContext session_context(const Scene& scene, const LiveValues& live);

}
