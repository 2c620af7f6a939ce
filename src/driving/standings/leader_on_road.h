#pragma once
#include "driving/laps/laps_to_go.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>

namespace driving {

// Who leads a race, where a game tells of the other cars only where they are. The driver's own first lap
// shows the road; at its end nobody is a lap ahead of anybody yet, and from there on each car's laps are
// counted.
class LeaderOnRoad {
public:
    // With every frame. None: it was not seen from the start, or does not fit the place that the driver
    // holds.
    [[nodiscard]] std::optional<PlaceInRace> step(const telemetry::TelemetryData& frame, double now);

private:
    static constexpr std::size_t pieces = 400;  // of the lap
    struct Car {
        std::int32_t lap = 0;
        float driven = 0;  // of it
        double seen_at = 0;
        std::optional<double> began_at;  // this lap, at the line
        std::optional<double> best_lap_s;
        void move_to(float place, double now);
    };
    void learn_road(const telemetry::TelemetryData& frame);
    void follow_cars(const telemetry::TelemetryData& frame, double now);
    // Where on the lap a place in the world is, from the last place on. None: nowhere near.
    [[nodiscard]] std::optional<float> driven_at(const telemetry::Vec3& position,
                                                 std::optional<float> last) const;
    void find_leader(const telemetry::TelemetryData& frame);

    std::array<std::optional<telemetry::Vec3>, pieces> road_;
    bool saw_start_ = false, is_counting_ = false;
    std::optional<double> seen_at_, counted_at_;
    std::optional<float> clock_ms_;  // the race's, when it was last seen
    std::map<std::int32_t, Car> cars_;
    std::optional<PlaceInRace> leader_;
};

}
