#pragma once
#include "database/driving/session_history.h"

#include <span>

namespace driving {

// Where the best laps of a driver's sessions on one track are heading.
struct Improvement {
    enum class Trend : std::uint8_t { insufficient, improving, plateau, declining };

    Trend trend = Trend::insufficient;
    double per_session = 0, total = 0;  // s; negative: faster
};
constexpr auto description(Of<Improvement::Trend>) {
    return enumeration("ImprovementTrend", "insufficient", "improving", "plateau", "declining");
}
constexpr auto description(Of<Improvement>) {
    return record("Improvement", field<&Improvement::trend>(), field<&Improvement::total>());
}

// `sessions`: oldest first, each with a lap.
[[nodiscard]] Improvement improvement_of(std::span<const database::SessionLapTimes> sessions);
// Those that say where he is heading now: who has learned the track months ago gains nothing today. Those of
// one evening are one, however often he has begun anew.
[[nodiscard]] std::vector<database::SessionLapTimes> lately(
    std::span<const database::SessionLapTimes> sessions);
[[nodiscard]] float best_lap(const database::SessionLapTimes& session);

}
