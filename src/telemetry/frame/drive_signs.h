#pragma once
#include <cstdint>
#include <optional>

namespace telemetry {

// How the drive goes on, as the game itself shows it. Each reader translates the signs of its game into
// these, and DriveStory makes of them the events that everybody listens to. They are not in the JSON form.
//
// Two figures of the frame count as signs, too, and mean the same in all games:
// - `lap_number` rises when the car crosses the line, three ticks late at most; a reader whose game renews it
//   later raises it itself. Who is out of his car keeps the last one.
// - `last_lap_time_ms` may follow up to 2.5 s later.
struct DriveSigns {
    // The session of the game that runs. Another number is another session, the same one begun anew included,
    // and nothing else is: no way into the garage or out of the car, no pause, no flashback. None: the game
    // does not tell, and its kind, track and clock have to say it.
    std::optional<std::uint64_t> session;

    // Counts the crossings of the line from which the game times a lap although `lap_number` stays: the way
    // out of the pits shares its number with that lap.
    std::uint32_t laps_from_line = 0;

    // Counts how often the driver went back to an earlier moment of the session: a flashback, a restart in a
    // time trial.
    std::uint32_t times_gone_back = 0;

    // The own car has taken the flag. None: the game tells it of no car, and the crossings behind the
    // leader's say it.
    std::optional<bool> has_finished;

    // He sits at his car, though the game says that he is in its menus: its garage is one of them.
    bool is_at_car = false;
};

}
