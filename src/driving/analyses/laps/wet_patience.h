#pragma once
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>

namespace driving {

// In the wet it is patience that pays: praises clean laps in a row, and in a race reminds of it.
struct WetPatience {
    void judge(const Tick& tick, Lines& lines);

private:
    std::int64_t session_ = 0;
    std::uint32_t clean_in_a_row_ = 0, race_laps_ = 0;
};

}
