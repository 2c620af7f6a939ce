#pragma once
#include "names/corner.h"
#include "settings/sections/coaching.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class Texts;

namespace tracks {

// What a corner is called in speech and on screen. "T13+14" is a label already and stays.
[[nodiscard]] std::string localize_corner_label(const Texts& texts, std::string_view label,
                                                std::uint8_t corner_number, settings::CornerNaming naming);
[[nodiscard]] std::string corner_label(const Texts& texts, const names::CornerDefinition& corner,
                                       settings::CornerNaming naming);

// The corner that a car is taking or braking for at this distance (metres along the lap); null on a straight.
[[nodiscard]] const names::CornerDefinition* active_corner_at(
    std::span<const names::CornerDefinition> corners, float position);
// The one to name there: a corner keeps its name to its exit, even where the next one is braked for earlier.
[[nodiscard]] const names::CornerDefinition* corner_to_name_at(
    std::span<const names::CornerDefinition> corners, float position);

// The corner that lies there, or least far off within its tolerance; null when there is none.
[[nodiscard]] const names::CornerDefinition* nearest_corner(std::span<const names::CornerDefinition> corners,
                                                            float position);

// 1 for the slowest corners to 6 for the fastest (km/h): it serves as the gear where nobody knows it.
[[nodiscard]] std::uint8_t speed_band(float speed);

}
