#pragma once
#include "telemetry/frame/drive_signs.h"

#include <cstdint>
#include <optional>

namespace telemetry {

// For games in which the way out of the pits shares its number with the lap behind it: there the lap's clock
// shows where a lap begins, and that the driver has begun one anew.
class LapWatch {
public:
    struct Moment {
        std::optional<std::uint64_t> session;
        std::int32_t lap = 0;
        std::optional<std::int32_t> lap_time_ms;  // none: no lap is being timed
        std::int32_t last_lap_ms = 0;
        bool is_race = false, in_pits = false;
    };
    void follow(const Moment& now);
    [[nodiscard]] const DriveSigns& signs() const { return signs_; }

private:
    [[nodiscard]] bool is_taken_back(const Moment& now) const;

    std::optional<Moment> before_;
    bool comes_to_line_ = false;  // on a way that is no lap
    DriveSigns signs_;
};

}
