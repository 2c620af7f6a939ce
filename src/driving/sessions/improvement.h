#pragma once
#include "database/driving/session_history.h"

#include <span>

namespace driving {

// Where the best laps of a driver's sessions on one track are heading, and what he has gained: a figure that
// his list of sessions gives him, too.
struct Improvement {
    enum class Trend : std::uint8_t { insufficient, improving, plateau, declining };

    Trend trend = Trend::insufficient;
    // s; negative: faster. From the first session's best lap to the best of all; of who gets slower in
    // races, or in other sessions, from the best of these to the last one's.
    double total = 0;
    std::size_t sessions = 0;  // of which that holds
};
constexpr auto description(Of<Improvement::Trend>) {
    return enumeration("ImprovementTrend", "insufficient", "improving", "plateau", "declining");
}

// Where he is heading now: who has learned the track months ago gains nothing today. The sessions of one
// evening are one to judge by, however often he has begun anew. `sessions`: oldest first, each with a lap.
[[nodiscard]] Improvement improvement_lately(std::span<const database::SessionLapTimes> sessions);
[[nodiscard]] float best_of(std::span<const database::SessionLapTimes> sessions);  // 0: none

}
