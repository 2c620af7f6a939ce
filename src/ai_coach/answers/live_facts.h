#pragma once
#include "ai_coach/answers/session_summary.h"
#include "names/games.h"

namespace driving {
struct DrivingSnapshot;
class FuelTracker;
}
namespace telemetry {
struct TelemetryData;
}

// The facts that are not stored: the car as it is now, and what the analyses have made of the drive. The
// lines are data for the language model, and so always in English.
namespace ai_coach {

struct LiveFacts {
    const telemetry::TelemetryData& frame;
    const driving::DrivingSnapshot& driving;
    const driving::FuelTracker& fuel;
    std::optional<names::GameKind> game;
    bool is_in_car = true;  // else nobody plans his stops
};

// There is no way into the pits any more.
[[nodiscard]] bool is_last_lap(const LiveFacts& live);

// It does not last, or saving it would cost more than the stop that he has been told to make, or he comes in
// for something else anyway.
[[nodiscard]] bool needs_fuel_stop(const LiveFacts& live);

// Fuel, tyres, technique, corners, vehicle dynamics and strategy.
void add_live_facts(SessionSummary& facts, const LiveFacts& live);

// The lines of one heading.
class Section {
public:
    void add(std::string_view line) {
        if (!text_.empty()) text_ += "; ";
        text_ += line;
    }
    [[nodiscard]] const std::string& text() const { return text_; }

private:
    std::string text_;
};

// With what `facts` tell of the fuel and of the time to go
[[nodiscard]] std::string race_strategy(const LiveFacts& live, const SessionSummary& facts);

}
