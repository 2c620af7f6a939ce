#pragma once
#include "telemetry/frame/session.h"

#include <cstdint>
#include <limits>
#include <map>

namespace driving {

// Seconds from now; endless: none is forecast
struct RainToCome {
    static constexpr float never = std::numeric_limits<float>::infinity();
    float rain_in_s = never, heavy_rain_in_s = never;
    // At least: until the first drop, and until there may be too many for slicks
    float dry_for_s = never, slicks_for_s = never;
};

// What the game has forecast so far, by the minute that it was for. It tells the rain in ten minutes and in
// thirty: what comes in between, it has told before, unless the session is young.
class RainForecast {
public:
    // `now`: s, where the game has no clock
    [[nodiscard]] RainToCome step(const telemetry::SessionContext& session, double now);

private:
    std::map<std::int32_t, std::int32_t> by_minute_;  // how hard it rains then
    std::int32_t minute_ = 0;
};

}
