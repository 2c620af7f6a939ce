#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <map>
#include <optional>

namespace telemetry {

// Who has taken the flag of a race, where the game does not say it of each car: it is written into the frame.
// The leader's first crossing under the flag ends the race, and everybody else's first one behind it ends his
// own.
class Finishers {
public:
    void step(TelemetryData& frame, bool player_crossed_line);

private:
    static constexpr std::int32_t player = -1;
    struct Seen {
        std::int32_t lap = 0;
        float lap_distance = 0;
        bool is_over_line = false;  // although its place on the lap has still to turn
    };
    void note_leader(const TelemetryData& frame);
    void cross(std::int32_t car, std::int32_t lap);

    std::optional<std::int32_t> leader_;
    std::int32_t leaders_lap_ = 0;
    bool leader_is_home_ = false;
    std::map<std::int32_t, std::int32_t> home_;  // by id: on which lap he came home
    std::map<std::int32_t, Seen> before_;        // of the tick before, by id
};

}
