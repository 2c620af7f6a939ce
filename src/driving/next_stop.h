#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <string_view>

namespace driving {

// What a car may be called in for, as `NextStop` has it
inline constexpr std::string_view penalty_to_serve = "a penalty";

// Whether the car has to come in, by when, and what for. `decide_stop` says it once a tick; whoever shows the
// stop or is asked for it tells this one, and reckons nothing himself.
struct NextStop {
    enum class Kind : std::uint8_t {
        not_for_fuel,  // nor for anything else
        by_lap,        // at the latest
        this_lap,
        last_chance,  // for the mandatory one
        opens_later,  // its window, on `lap`
        lane_closed,  // else it would be this lap
        missed,       // the window of the mandatory one has closed, and nothing else calls him in
        too_late,     // it is the last lap
    };
    enum class Reason : std::uint8_t { fuel, mandatory, end_of_stint };

    Kind kind = Kind::not_for_fuel;
    std::int32_t lap = 0;
    telemetry::Tyre tyres = telemetry::Tyre::unknown;  // to change to; unknown: the same kind again
    std::int32_t latest = 0;  // the last lap at whose end he can come; 0: he need not
    Reason reason = Reason::fuel;
    std::string_view called_in_for{};  // "a puncture", at once; empty: by `reason`

    [[nodiscard]] bool is_to_come() const { return latest > 0; }
    bool operator==(const NextStop&) const = default;
};

}
