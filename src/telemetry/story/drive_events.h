#pragma once
#include "telemetry/lap_phase.h"

#include <cstdint>
#include <optional>

namespace telemetry {

// A lap that is over, once its number, its time and the way it ended fit together.
struct DrivenLap {
    double lap_time = 0;                    // s
    double start_speed = 0, end_speed = 0;  // km/h at the line, when the lap began and when it ended
    std::int32_t lap_number = 0;
    bool visited_pit_lane = false;
    bool was_out_lap = false;
    bool was_seen_whole = true;  // from the line on, and not from wherever the car was when the program came
    bool ended_elsewhere = false;  // than where it began: on a road from A to B

    // Slower than that over the line, a lap begins in the pits or after a stop, and is no match for others.
    // On a road from A to B all begin so. Of a speed of exactly 0 nobody knows, and neither is true.
    static constexpr double slowest_start = 50;  // km/h
    [[nodiscard]] constexpr bool began_at_speed() const {
        return start_speed >= slowest_start || ended_elsewhere;
    }
    [[nodiscard]] constexpr bool began_slowly() const { return start_speed > 0 && !began_at_speed(); }
    [[nodiscard]] constexpr bool is_pit_lap() const { return visited_pit_lane || began_slowly(); }
};

// A standing car was carried off: back to the pits, to the grid, onto the track.
struct CarriedOff {
    float from = 0, to = 0;  // fractions of the lap
};

// How the drive goes on, told in one way for all games. DriveStory makes it once a tick.
struct DriveEvents {
    // Which one it is, counted on: who looks rarely still sees that one has begun.
    std::uint32_t session = 0, run = 0;  // a run begins when the car leaves its garage or box

    PhaseChange phase;
    bool session_begins = false;   // with this frame: another one, or the same anew
    bool crossed_line = false;     // a lap has ended; samples belong to the next one from this frame on
    bool lap_begins_anew = false;  // what was driven since its number came leads to no lap time: the way out
                                   // of the pits, which ended at the line, or a lap that was taken back
    bool flashback = false;  // he drives on from an earlier moment, amid a lap. That one is not of one piece,
                             // and the laps from its number on were never driven
    std::optional<CarriedOff> carried_off;
    std::optional<DrivenLap> lap;  // up to 2.5 s behind the line
    bool awaits_lap_time = false;  // one has ended, and is not complete yet
};

}
