#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>

namespace telemetry::acc {

// Turns distances on the track into times: the session's best lap, unless that cannot be one, else the
// field's, else what a good lap of the track takes. Keeps what it has logged.
class ReferenceLap {
public:
    std::int32_t milliseconds(std::string_view track, std::optional<std::int32_t> best_session_lap,
                              std::optional<std::int32_t> field_best);

private:
    std::set<std::string, std::less<>> logged_;
};

// How many laps b is ahead of a. On the circle the lap counts are left aside: from a quarter of a lap behind
// to three quarters ahead.
struct LapPosition {
    std::int32_t laps;
    float spline_position;
};
[[nodiscard]] float spline_delta_laps(LapPosition a, LapPosition b, bool circular);

}
