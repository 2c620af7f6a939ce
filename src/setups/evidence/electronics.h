#pragma once
#include "database/setups/electronics.h"
#include "setups/conditions.h"
#include "setups/seat.h"

// The levels that the driver has dialled in are what the next setup starts with.
namespace setups::evidence {

// Games tell 0 and other nonsense while they load.
[[nodiscard]] constexpr bool is_valid_level(std::int32_t level) { return level >= 1 && level <= 12; }
// On track, where the levels are the driver's own choice.
[[nodiscard]] bool tells_levels(const telemetry::TelemetryData& frame);

struct DialledIn {
    std::int32_t tc = 0, tc2 = 0, abs = 0, engine_map = 0;
    VariantKey variant;

    bool operator==(const DialledIn&) const = default;
};
// None where they say nothing about this weather's setup.
[[nodiscard]] std::optional<DialledIn> dialled_in(const telemetry::TelemetryData& frame);

void save_dialled_in(database::Database& db, const Seat& seat, const DialledIn& levels);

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
