#include "driving/sessions/improvement.h"

#include "base/statistics.h"

#include <algorithm>

namespace driving {

float best_lap(const database::SessionLapTimes& session) { return std::ranges::min(session.lap_times); }

Improvement improvement_of(std::span<const database::SessionLapTimes> sessions) {
    using enum Improvement::Trend;
    constexpr std::size_t fewest = 3;
    constexpr double noticeable = 0.1;  // s a session
    if (sessions.size() < fewest) return {};
    const auto number = [&](const database::SessionLapTimes& session) {
        return static_cast<double>(&session - sessions.data());
    };
    const double per_session = slope(sessions, number, best_lap);
    return {per_session < -noticeable  ? improving
            : per_session > noticeable ? declining
                                       : plateau,
            per_session};
}

}
