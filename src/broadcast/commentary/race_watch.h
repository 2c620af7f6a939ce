#pragma once
#include "broadcast/commentary/race_facts.h"

#include <map>

// What can only be seen by watching the field from tick to tick.
namespace commentary {

// When the result is final: behind the flag, everybody who still drives has crossed the line.
class ResultWatch {
public:
    [[nodiscard]] bool step(const RaceFacts& facts);

private:
    std::optional<Instant> flag_since_;
};

// A lap that stops counting while it is driven has gone beyond the track limits.
class TrackLimits {
public:
    // Answers the cars that have cut the track since the last step.
    std::vector<std::uint16_t> step(const RaceFacts& facts);

private:
    struct Lap {
        std::int32_t number = 0;
        bool valid = false;
    };
    std::map<std::uint16_t, Lap> laps_;
};

}
