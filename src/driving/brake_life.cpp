/*
 * Turns the brake wear that a game reports into per cent of a new part, with a scale for each
 * game, and gives nothing for other games.
 */
#include "driving/brake_life.h"

#include <algorithm>

namespace driving {

std::optional<BrakeLife> brake_life(const telemetry::TelemetryData& frame, names::GameKind game) {
    using enum names::GameKind;
    const auto is_told = [](const telemetry::Wheels& wheels) {
        // One wheel above zero is enough; all at zero counts as not told.
        return std::ranges::any_of(wheels, [](float life) { return life > 0; });
    };
    const auto percent_of = [](telemetry::Wheels wheels, float as_new) {
        // With 29 as new, 14.5 gives 50 %; anything above new is cut to 100.
        for (float& life : wheels) life = std::clamp(life / as_new * 100, 0.0F, 100.0F);
        return wheels;
    };
    const bool in_millimetres = game == ACC || game == AC;
    if (in_millimetres && is_told(frame.pad_life))
        return BrakeLife{percent_of(frame.pad_life, 29), percent_of(frame.disc_life, 32)};
    if (game == LMU && is_told(frame.pad_life) && is_told(frame.disc_life))
        return BrakeLife{percent_of(frame.pad_life, 1), percent_of(frame.disc_life, 1)};
    return std::nullopt;
}

}
