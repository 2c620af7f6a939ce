#include "driving/driving_snapshot.h"

#include "driving/analyses/phrases.h"

#include <algorithm>

namespace driving {

std::optional<std::int32_t> DrivingSnapshot::whole_laps_to_go() const {
    if (!(laps_to_go > 0.0F) || end_is_guessed) return std::nullopt;
    return std::max(whole_laps(*laps_to_go), *laps_to_go <= 1 ? 1 : 2);
}

}
