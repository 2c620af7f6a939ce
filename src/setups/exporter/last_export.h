#pragma once
#include "base/clock.h"
#include "setups/clicks.h"
#include "setups/seat.h"

namespace setups {

// The newest file of this session, as the loop gets to see it.
struct LastExport {
    std::uint64_t number = 0;  // counts all exports; 0: this session has had none
    Seat seat = {};
    std::optional<std::int64_t> session_id = {};  // none until its row exists
    Instant exported_at = {};
    std::int64_t exported_at_unix = 0;
    PerWheel<float> cold_psi{};  // as the game will show them
    bool wet = false;
    bool was_in_pits = false;

    std::optional<std::int32_t> confirmation_lap = {};  // from which the driver is known to be on it
    bool is_ignored = false;                            // he is on another setup
    std::int32_t pace_checked_on_lap = 0;
    bool frozen = false;  // it is slower than an earlier one: the session gets no more
    // The rows that a change of session has applied count only once a lap after this one has begun.
    std::optional<std::int32_t> rows_wait_for_lap_after = {};

    [[nodiscard]] bool is_for(const Seat& driven, std::optional<std::int64_t> session) const {
        return number > 0 && seat == driven && session_id == session;
    }
};

}
