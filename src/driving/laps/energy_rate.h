#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace driving {

// The energy that goes with a litre of fuel, where the rules ration it. The game tells what a lap takes by
// the last five: behind a safety car that is half of what it will be.
class EnergyRate {
public:
    void begin_stint();  // with what was filled up, or another setup
    void step(const telemetry::TelemetryData& frame);
    [[nodiscard]] std::optional<float> per_litre() const { return per_litre_; }  // 0 to 1

private:
    struct Left {
        float energy, litres;
    };
    std::optional<Left> first_;  // of this stint
    std::optional<float> told_, per_litre_;
};

}
