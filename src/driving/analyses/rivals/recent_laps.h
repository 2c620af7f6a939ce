#pragma once
#include "telemetry/frame/session.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>
#include <utility>

namespace driving {

// The last lap times of a car, in seconds.
class RecentLaps {
public:
    // What the game tells of the car in this tick. Some games count the lap a moment before they show its
    // time. True: there is one lap more. The first lap, in the crowd, and one through the pits or behind a
    // safety car say nothing of the pace.
    bool follow(std::int32_t lap_number, std::optional<std::int32_t> last_lap_ms, bool is_slowed, double now);
    bool follow(const telemetry::OpponentData& car, bool is_neutralized, double now);
    bool add(float seconds);
    void clear() { laps_.clear(); }
    // Of the driver: on fresh tires the old laps say nothing of his pace, as those of the others don't.
    void begin_stint_after(std::int32_t stops) {
        if (std::exchange(stops_, stops) != stops) clear();
    }

    [[nodiscard]] const std::deque<float>& laps() const { return laps_; }
    // Something has held up this one of them: a spin, traffic, a slow car.
    [[nodiscard]] bool was_held_up(float lap) const;
    // Without those laps. None before the third lap.
    [[nodiscard]] std::optional<float> pace() const;

private:
    std::deque<float> laps_;  // oldest first
    std::int32_t stops_ = 0;
    std::optional<std::int32_t> lap_number_;
    std::int32_t shown_ms_ = 0;  // in the last tick
    bool was_slowed_ = false;    // on this lap
    struct Awaited {
        std::int32_t old_ms;
        bool counts;
        double since;
    };
    std::optional<Awaited> awaited_;
};

}
