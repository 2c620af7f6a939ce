/*
 * Gives pads and discs as per cent of a new part, dividing by a thickness for two games and by 1
 * for a third; every other game gets two empty values.
 */
#include "driving/readings/brake_life.h"

#include <algorithm>
#include <cmath>

namespace driving {
namespace {

std::optional<telemetry::Wheels> percent(telemetry::Wheels wheels, float as_new) {
    // Four zeros count as not told, and one NaN or infinity discards all four wheels.
    const bool is_told = std::ranges::any_of(wheels, [](float life) { return life > 0; })
                         && std::ranges::all_of(wheels, [](float life) { return std::isfinite(life); });
    if (!is_told) return std::nullopt;
    // Pads at 14.5 of 29 mm give 50; more than new stays at 100.
    for (float& life : wheels) life = std::clamp(life / as_new * 100, 0.0F, 100.0F);
    return wheels;
}

}

BrakeLife brake_life(const telemetry::TelemetryData& frame, names::GameKind game) {
    using enum names::GameKind;
    if (game == ACC || game == AC)  // in millimetres
        return {percent(frame.pad_life, 29), percent(frame.disc_life, 32)};
    return game == LMU ? BrakeLife{percent(frame.pad_life, 1), percent(frame.disc_life, 1)} : BrakeLife();
}

}
