#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>
#include <set>

namespace driving {

// Whether to stop before the car ahead, and what to do when it has stopped first. Nobody is told to stay out
// for a place: whoever is so much quicker on old tires that he wins a whole stop passes on the road before.
struct Undercut {
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool matters(const Tick& tick);

private:
    struct Race;
    using Line = std::optional<Remark>;
    Line about_stopping_rival(const Tick& tick, const Race& race);
    [[nodiscard]] Line about_stopping_first(const Tick& tick, const Race& race) const;

    bool has_stops_ = false;               // the race asks for one
    std::int32_t own_stops_ = 0;           // when the cars in the pits were last looked at
    std::set<std::int32_t> told_in_pits_;  // ids, since his last stop
    Cooldown rival_line_{60}, first_line_{60};
    std::optional<std::int32_t> target_;  // of the last line on stopping first
    float target_gap_ = 0;
};

}
