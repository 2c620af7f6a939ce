#pragma once
#include "driving/analyses/rivals/aim.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace driving {

class Analyses;

// Says whether the place that is next is worth a risk, or the one held is to be kept safe.
struct TrackPosition {
    static bool matters(const Tick& tick);
    void judge(const Tick& tick, Lines& lines, Analyses& all);

private:
    struct Situation;
    static std::string_view key_for(Aim aim, const Situation& now);

    std::optional<Aim> last_;
    std::array<Cooldown, 3> aims_{{{180}, {180}, {180}}};  // each is told so often at most
    Cooldown rest_{60};
};

}
