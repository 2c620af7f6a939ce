#include "loop/lmu_garage.h"

#include "telemetry/lmu/rest/rest_side.h"

namespace loop {

void hand_off_lmu_garage(const telemetry::GameConnection& connection, names::GameKind game,
                         const settings::Config& settings,
                         std::optional<telemetry::TelemetryError::Kind> failure) {
    if (game != names::GameKind::LMU || !connection.lmu_rest) return;
    if (!failure) return connection.lmu_rest->connected();
    if (*failure == telemetry::TelemetryError::Kind::GameNotRunning)  // its blocks are there, but stand still
        connection.lmu_rest->hand_off_garage(settings.setup_engineer.auto_apply_enabled
                                             && !settings.telemetry.spectator_mode);
}

}
