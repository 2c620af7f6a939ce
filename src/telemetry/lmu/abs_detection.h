#pragma once
#include "base/clock.h"
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/lmu/garage/values.h"
#include "telemetry/shared/now_and_then.h"

#include <deque>
#include <functional>
#include <memory>

namespace telemetry::lmu {

// The game does not say when ABS acts. But under a steady pedal a wheel that slips and grips again, several
// times in a moment, does so because of it.
class AbsDetection {
public:
    // What the garage knows of a car; null as long as that is nothing
    using ValuesOf = std::function<std::shared_ptr<const GarageValues>(const std::string& car)>;

    // Whether ABS acts, judging by the car, brake, speed and slip of the frame.
    bool step(const TelemetryData& frame, const ValuesOf& values_of, Instant now);
    void clear_window() { window_.clear(); }

private:
    struct Sample {
        Instant at;
        float pedal;
        Wheels slip;
    };
    enum class Fitted : std::uint8_t { unknown, no, yes };

    void look_up(const std::string& car, const ValuesOf& values_of, Instant now);
    [[nodiscard]] bool is_modulating(std::size_t wheel) const;

    std::string car_;
    Fitted fitted_ = Fitted::unknown;
    NowAndThen looks_up_{std::chrono::seconds(1)}, tells_{std::chrono::seconds(5)};
    std::deque<Sample> window_;  // oldest first
};

}
