#pragma once
#include "base/clock.h"
#include "telemetry/frame/session.h"
#include "telemetry/lmu/scene.h"

#include <array>
#include <optional>

// What the game does not publish, but what successive frames show.
namespace telemetry::lmu {

// How much of the throttle the traction control takes away, 0 to 1.
class ThrottleCut {
public:
    float step(const Fields& motion, Instant now);

private:
    std::optional<std::int32_t> gear_;
    std::optional<Instant> shifted_at_;
};

// The time of the last completed sector, ms. The game publishes sums over the lap, some of them late.
class SectorSplits {
public:
    std::int32_t step(const Fields& standing, std::int32_t lap, std::int32_t lap_time);

private:
    void cross(int from, int to, const Fields& standing, std::int32_t lap_time);

    std::int32_t lap_ = -1;
    std::optional<int> sector_;
    std::int32_t first_ = 0, second_ = 0;  // 0: not driven yet
};

// Whether a yellow flag is out for the driver: in the sector that he is in, or in the next one. Which of the
// game's flags is which sector is not known, so whoever stands or crawls shows where it is. A flag that
// nobody explains may be his.
class SectorYellow {
public:
    bool is_for_driver(const Scene& scene);

private:
    std::array<bool, 3> has_slow_car_{};  // or had one, since the flag came out
};

// What the brakes' temperatures mean. Some versions of the plug-in publish kelvin: hot brakes look alike in
// both units, and cold ones tell.
class BrakeThermometer {
public:
    Wheels celsius_of(const Fields& motion);

private:
    bool shows_celsius_ = false;
};

}
