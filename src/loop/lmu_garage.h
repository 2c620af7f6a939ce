#pragma once
#include "settings/settings.h"
#include "telemetry/game_connection.h"

#include <optional>

namespace loop {

// After every attempt to connect. Le Mans Ultimate, standing in its garage before a race, cannot be connected
// to, but its setup can be written: so somebody else has a look at that garage.
void hand_off_lmu_garage(const telemetry::GameConnection& connection, names::GameKind game,
                         const settings::Config& settings,
                         std::optional<telemetry::TelemetryError::Kind> failure);

}
