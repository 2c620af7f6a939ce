#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// How near the car behind is, and what to do about it. Each lap it may be said anew.
struct Defending {
    void judge(const Tick& tick, Lines& lines, Analyses& all);
    void lap_done(const Tick&) { *this = {}; }

    [[nodiscard]] static bool matters(const Tick& tick);

    // The nearer, the higher
    enum class Mode : std::uint8_t { optimal_line, awareness, defensive_line, critical_defense };

private:
    std::optional<Mode> mode_;
    std::optional<std::int32_t> car_;  // whose these figures are
    float told_gap_ = 0;               // s
    int critical_ = 0;                 // times in a row
    bool has_reminded_ = false;
    Cooldown pause_{45};
};

}
