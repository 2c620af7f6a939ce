#include "setups/step/tyre_sets.h"

#include <algorithm>
#include <utility>

namespace setups {

std::uint32_t TyreSets::Raise::applied_to(std::uint32_t stored) const {
    return std::max(stored, static_cast<std::uint32_t>(used)) + (wants_a_fresh_one ? 1 : 0);
}

std::optional<TyreSets::Raise> TyreSets::step(const telemetry::TelemetryData& frame, bool new_session) {
    if (new_session) {
        const auto used = std::exchange(highest_, std::nullopt);
        return used ? std::optional(Raise{*used, true}) : std::nullopt;
    }
    const bool is_using_it =
        !frame.is_in_pit && !frame.is_in_pit_lane && frame.speed >= 5 && frame.tyre_set > 0;
    if (!is_using_it || highest_ >= frame.tyre_set - 1) return std::nullopt;
    highest_ = frame.tyre_set - 1;
    return Raise{*highest_, false};
}

}
