#pragma once
#include <deque>

namespace telemetry {
struct TelemetryData;
}

namespace driving {

// Is the brake a key, or a button? The game moves the pedal then, up and down at one rate each, braking after
// braking, and no foot does that. Who is not sure to have one counts as a driver with a pedal.
class BrakeKey {
public:
    // With every frame
    [[nodiscard]] bool step(const telemetry::TelemetryData& frame);

private:
    struct Rates : std::deque<double> {  // 1/s, the last ones
        static constexpr std::size_t kept = 20;
        void note(double rate);
        [[nodiscard]] bool are_regular() const;
    };
    Rates down_, up_;
    double brake_ = 0, time_ = 0;  // of the last frame
    bool is_key_ = false;
};

}
