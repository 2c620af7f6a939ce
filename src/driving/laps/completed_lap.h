#pragma once
#include <cstdint>
#include <optional>

namespace driving {

struct CompletedLap {
    double lap_time = 0;                    // s
    double start_speed = 0, end_speed = 0;  // km/h at the line, when the lap began and when it ended
    std::int32_t lap_number = 0;
    bool visited_pit_lane = false;
};

// None, with a line in the log, for a time that no lap can have.
[[nodiscard]] std::optional<CompletedLap> completed_lap_checked(const CompletedLap& lap);

}
