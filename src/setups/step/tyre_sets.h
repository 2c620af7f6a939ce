#pragma once
#include "telemetry/frame/telemetry_data.h"

namespace setups {

// ACC's setup names the set of tyres to fit: a new session should get one that has not been used this
// weekend. Indexes count from 0, the game's sets from 1.
class TyreSets {
public:
    struct Raise {
        std::int32_t used = 0;  // the highest index
        bool wants_a_fresh_one = false;

        [[nodiscard]] std::uint32_t applied_to(std::uint32_t stored) const;
        bool operator==(const Raise&) const = default;
    };
    // None: the stored setup may stay as it is.
    [[nodiscard]] std::optional<Raise> step(const telemetry::TelemetryData& frame, bool new_session);

private:
    std::optional<std::int32_t> highest_;  // of this session
};

}
