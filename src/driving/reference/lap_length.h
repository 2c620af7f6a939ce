#pragma once
#include "coaching/segments/segment.h"

namespace driving {

// How long a lap is by the game's own distances, which need not be what the circuit's owner says.
class LapLength {
public:
    void observe(const coaching::TelemetryPoint& point, std::optional<float> lap_fraction);
    // `nominal`, unless the game is known to differ; 0: nobody knows.
    [[nodiscard]] double metres(std::optional<float> nominal) const;

private:
    struct Estimate {
        double time_s, fraction, length_m;
    };
    void project(const coaching::TelemetryPoint& point, double fraction);
    void follow_line(const coaching::TelemetryPoint& before, const coaching::TelemetryPoint& point);
    void take(double length_m);

    std::vector<Estimate> estimates_;
    std::optional<coaching::TelemetryPoint> last_;
    std::optional<double> measured_m_;
    bool by_fraction_ = false, began_at_line_ = false, measured_whole_lap_ = false;
};

}
