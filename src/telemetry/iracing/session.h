#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/iracing/block.h"
#include "telemetry/iracing/session_text.h"

namespace telemetry::iracing {

// The chequered flag is out a moment before the leader comes home.
enum class State : std::int32_t {
    none,
    getting_in,  // of a race: on the grid, for minutes
    warming_up,
    parade_lap,
    racing,
    chequered,
    cooling_down
};
[[nodiscard]] State state_of(const Row& row);

// Behind the pace car. The flag "one lap to green" is also out on the grid, in lone qualifying and through
// whole test sessions: it says something only when it comes out behind that car.
class LastCautionLap {
public:
    [[nodiscard]] bool step(const Row& row);

private:
    bool was_hidden_ = false;  // under this caution
};

// `entry` may be null: what the session text says of the current session.
[[nodiscard]] SessionContext session_context(const Row& row, const SessionEntry* entry,
                                             bool is_last_caution_lap = false);
// `watches`: somebody follows the cars of others, and needs none of his own.
[[nodiscard]] GameSessionStatus game_session_status(const Row& row, bool watches);
[[nodiscard]] bool is_race(const SessionEntry* entry);

}
