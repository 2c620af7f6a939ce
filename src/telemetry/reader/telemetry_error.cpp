#include "telemetry/reader/telemetry_error.h"

namespace telemetry {

std::string TelemetryError::text() const {
    switch (kind) {
        case Kind::GameNotRunning: return "Game not running";
        case Kind::GameInMenus: return "Game is in menus";
        case Kind::NoData: return "No data available yet";
        case Kind::SharedMemoryNotFound: return "Shared memory not found";
        case Kind::ConnectionStale: return "Connection stale (game closed)";
        case Kind::ConnectionFailed: return "Connection failed: " + detail;
        case Kind::PlatformNotSupported: return "Platform not supported: " + detail;
        case Kind::ParseError: return "Data parse error: " + detail;
        case Kind::FeatureNotSupported: return "Feature not supported: " + detail;
        case Kind::NoNewData: return "No new telemetry data available";
        case Kind::NotConnected: return "Not connected to telemetry source";
    }
    return {};
}

}
