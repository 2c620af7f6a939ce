#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <deque>
#include <optional>
#include <utility>

namespace driving {

// A hit that has hurt the car.
struct Contact {
    double at = 0;        // s, of Tick::now
    float damage = 0;     // by which the car's total has risen
    float magnitude = 0;  // of the blow, as the game puts it
};

// A game tells at once that the car has hit something; what it has done shows within a second.
class Impacts {
public:
    void step(const telemetry::TelemetryData& frame, double now);

    [[nodiscard]] bool has_just_hit(double now) const;
    [[nodiscard]] std::optional<Contact> last_contact(double now) const;

private:
    void begin(const telemetry::TelemetryData& frame, double now);
    void judge_harm(const telemetry::TelemetryData& frame);

    std::optional<std::pair<double, float>> seen_;  // time and magnitude of the last one in the game's words
    std::deque<std::pair<double, float>> damage_;   // of the last second
    std::optional<double> last_;
    std::optional<Contact> open_;  // not yet judged: its damage is the car's total before it
    std::optional<Contact> contact_;
};

}
