#pragma once
#include "telemetry/acc/pages.h"
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/shared/now_and_then.h"

#include <string>

namespace telemetry::acc {

// Lines that tell from a driver's log which fields the game really fills.
class Diagnostics {
public:
    void log(const Pages& pages, const TelemetryData& frame, Instant now);

private:
    void log_pages(const Pages& pages, Instant now);
    void log_changes(const Page& graphics);
    void probe(const Pages& pages, const TelemetryData& frame);

    NowAndThen tyres_{std::chrono::seconds(60)}, statics_{std::chrono::seconds(30)},
        radar_{std::chrono::seconds(30)};
    std::string weather_, pit_display_;
};

}
