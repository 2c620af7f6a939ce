#pragma once
#include <cmath>
#include <cstdint>
#include <optional>
#include <utility>

namespace telemetry {

// Tells a session from the next one, and from the same one begun anew, for a game that does not number them.
// `Identity` is what it does tell of them.
template <class Identity>
class SessionCount {
public:
    struct Seen {
        Identity identity{};
        std::int32_t laps = 0;                 // done: they never fall within a session
        std::optional<float> elapsed_ms = {};  // on its clock, wherever that starts. None: not now
    };
    std::uint64_t step(Seen seen) {
        constexpr float noise = 2000;  // ms: between the players of a server the clock is set right
        if (!seen.elapsed_ms && seen_) seen.elapsed_ms = seen_->elapsed_ms;
        const Seen before = std::exchange(seen_, seen).value_or(seen);
        const bool laps_fell = seen.laps < before.laps;
        const float jump = seen.elapsed_ms && before.elapsed_ms ? *seen.elapsed_ms - *before.elapsed_ms : 0;
        const bool begins = seen.identity != before.identity || (laps_fell && has_own_laps_)
                            || (jump < -noise && has_own_clock_);
        sessions_ += begins;
        // These may come by several ways, one after the other: until then they are the last session's.
        has_own_laps_ = laps_fell || seen.laps == 0 || (!begins && has_own_laps_);
        // A clock that counts down also leaps forward, to a session that is shorter than what was left.
        has_own_clock_ = std::fabs(jump) > noise || !seen.elapsed_ms || (!begins && has_own_clock_);
        return sessions_;
    }

private:
    std::uint64_t sessions_ = 1;
    bool has_own_laps_ = true, has_own_clock_ = true;
    std::optional<Seen> seen_;
};

}
