#pragma once
#include "telemetry/ac_evo/pages.h"
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/shared/now_and_then.h"

namespace telemetry::ac_evo {

// Whether the fields that are read mean the same in this version of the game.
void log_version(const Page& statics);

// The log keeps what the game says in fields whose meaning is not certain.
class Diagnostics {
public:
    void log_wheels(const Pages& pages, Instant now);
    void log_session(const Pages& pages, const TelemetryData& frame);

private:
    NowAndThen wheels_{std::chrono::seconds(30)};
    bool has_logged_wheels_ = false;
    std::string session_;  // as it was last logged
    std::optional<std::pair<bool, bool>> waiting_;
};

}
