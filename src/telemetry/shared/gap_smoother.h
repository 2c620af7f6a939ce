#pragma once
#include "base/clock.h"

#include <cstdint>
#include <optional>
#include <unordered_map>

namespace telemetry {

// Keeps the gaps that are shown and spoken from flickering, and still follows real changes at once.
class GapSmoother {
public:
    // Seconds. `car_known` is whether there is a car ahead or behind at all.
    std::optional<float> gap_to_leader(std::optional<float> seconds, Instant now);
    std::optional<float> gap_ahead(bool car_known, std::optional<float> seconds, Instant now);
    std::optional<float> gap_behind(bool car_known, std::optional<float> seconds, Instant now);
    std::optional<std::int32_t> car_delta(std::uint16_t car, std::optional<std::int32_t> ms, Instant now);

    // Gaps to another leader begin anew.
    void follow_leader(std::optional<std::uint16_t> leader);
    void reset() { *this = {}; }

private:
    struct Milliseconds {
        std::optional<std::int32_t> value;
        std::optional<Instant> stepped_at;
        std::optional<std::int32_t> step(std::optional<std::int32_t> next, Instant now);
    };
    struct Neighbour {
        std::optional<float> value;
        std::optional<Instant> heard_at;
        std::optional<float> step(bool car_known, std::optional<float> next, Instant now);
    };

    Milliseconds to_leader_;
    Neighbour ahead_, behind_;
    std::unordered_map<std::uint16_t, Milliseconds> deltas_;
    std::optional<std::uint16_t> leader_;
};

}
