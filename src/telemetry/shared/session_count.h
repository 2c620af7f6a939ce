#pragma once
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
        if (seen.identity != before.identity || seen.laps < before.laps
            || (seen.elapsed_ms && before.elapsed_ms && *seen.elapsed_ms < *before.elapsed_ms - noise))
            ++sessions_;
        return sessions_;
    }

private:
    std::uint64_t sessions_ = 1;
    std::optional<Seen> seen_;
};

}
