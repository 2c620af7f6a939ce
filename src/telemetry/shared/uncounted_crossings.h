#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <utility>

namespace telemetry {

// For games in which the way out of the pits shares its lap number with the lap behind it: counts the
// crossings of the line that the number does not follow.
class UncountedCrossings {
public:
    std::uint32_t step(const TelemetryData& frame) {
        constexpr int follows_within = 3;  // ticks, before and behind the line
        const bool has_new_number = std::exchange(lap_, frame.lap_number) != frame.lap_number;
        const bool at_line = std::exchange(sector_, frame.sector_index) > 0 && frame.sector_index == 0;
        ticks_with_number_ = has_new_number ? 0 : ticks_with_number_ + 1;
        if (has_new_number)
            ticks_left_ = 0;
        else if (at_line && frame.speed >= 5 && !frame.is_in_pit && !frame.is_in_pit_lane
                 && ticks_with_number_ > follows_within)
            ticks_left_ = follows_within;
        else if (ticks_left_ > 0 && --ticks_left_ == 0)
            ++count_;
        return count_;
    }

private:
    std::int32_t lap_ = 0, sector_ = 0;
    int ticks_with_number_ = 0, ticks_left_ = 0;
    std::uint32_t count_ = 0;
};

}
