#include "telemetry/acc/reader.h"

#include "telemetry/acc/driver_reader.h"
#include "telemetry/acc/spectator_reader.h"

namespace telemetry::acc {

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    if (options.spectator_mode) return std::make_unique<SpectatorReader>(options, clock);
    return std::make_unique<DriverReader>(options, clock);
}

}
