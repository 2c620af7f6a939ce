#pragma once
#include <deque>
#include <vector>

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
    struct Point {
        double time = 0, brake = 0;
    };
    [[nodiscard]] bool turns(const Point& now) const;
    bool end_stroke();
    void note(double rate, bool is_down);

    std::vector<Point> stroke_;     // of the pedal on its way in one direction, without the ends
    std::deque<double> down_, up_;  // 1/s, of the last strokes
    double time_ = 0;               // of the last frame
    bool was_down_ = false;         // all the way, when it last was at an end
    bool is_key_ = false;
};

}
