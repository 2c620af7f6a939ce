#pragma once
#include "telemetry/frame/session.h"

#include <cstdint>
#include <optional>

namespace telemetry::ams2 {

// Times the sectors of the viewed car by the lap's clock: what the game itself says of them is missing at
// times, and at times counts from the start of the lap.
class SectorTimes {
public:
    struct Moment {
        std::uint32_t lap;
        std::int32_t sector;   // 0 to 2
        float lap_time;        // s
        float last_lap;        // s
        Vec3 published_times;  // s
    };
    void update(const Moment& now);
    [[nodiscard]] std::int32_t last_sector(const Moment& now) const;  // ms

private:
    void begin_lap(const Moment& now);
    [[nodiscard]] static std::int32_t first_sector(const Moment& now);
    [[nodiscard]] std::int32_t second_sector(const Moment& now) const;

    std::optional<std::int32_t> sector_;
    std::uint32_t lap_ = 0;
    float second_sector_began_ = 0;           // s into the lap; 0: not seen
    std::array<std::int32_t, 3> measured_{};  // ms; 0: not measured
};

}
