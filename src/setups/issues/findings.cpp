/*
 * Copies the slide counts of one pass into a database row, together with the seat's game, car and
 * track.
 */
#include "setups/issues/findings.h"

#include "database/setups/balance_evidence.h"
#include "setups/seat.h"

namespace setups {

// The session may be empty. The threshold is left unset, as the findings carry none.
database::BalanceEvidence balance_evidence_row(const Findings& findings, const Seat& seat,
                                               std::optional<std::int64_t> session, std::string source) {
    using enum Event;
    // Both band arrays run slow, mid, fast; swapping two would file slides under the wrong speeds.
    const EventCounts& events = findings.window.events;
    return {.game = std::string(names::game(seat.game).id),
            .car = seat.car,
            .track = seat.track_key,
            .session_id = session,
            .source = std::move(source),
            .understeer_events = events[understeer],
            .oversteer_events = events[oversteer],
            .understeer_by_band = {events[slow_understeer], events[mid_understeer], events[fast_understeer]},
            .oversteer_by_band = {events[slow_oversteer], events[mid_oversteer], events[fast_oversteer]},
            .sample_count = findings.window.sample_count,
            .snapshots_per_lap = findings.samples_per_lap,
            .slip_threshold = {}};
}

}
