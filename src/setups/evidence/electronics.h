#pragma once
#include "database/database.h"
#include "setups/pipeline/live_values.h"
#include "setups/seat.h"

// The levels that the driver has dialled in are what the next setup starts with.
namespace setups::evidence {

struct DialledIn {
    AidLevels aids;
    VariantKey variant;

    bool operator==(const DialledIn&) const = default;
};
// None where they say nothing about this weather's setup.
[[nodiscard]] std::optional<DialledIn> dialled_in(const telemetry::TelemetryData& frame);

void save_dialled_in(database::Database& db, const Seat& seat, const DialledIn& levels);
// He had asked for another level, and has turned the knob himself.
void settle_requests(database::Database& db, const Seat& seat, const AidLevels& before, const AidLevels& now);

// A level counts once it has been held for two seconds: the others the knob only passed.
class ElectronicsCapture {
public:
    // What is to be saved now.
    [[nodiscard]] std::optional<DialledIn> step(const telemetry::TelemetryData& frame, double now);

private:
    std::optional<DialledIn> saved_, candidate_;
    double candidate_since_ = 0;
};

}
