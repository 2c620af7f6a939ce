#pragma once
#include "names/games.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace telemetry {

// The program of Assetto Corsa Competizione, in lower case, if it is one of these.
[[nodiscard]] std::optional<std::string> competizione_among(const std::vector<std::string>& programs);

// Assetto Corsa and Assetto Corsa Competizione publish different pages under the same names. This is the one
// whose program runs; none when both do, or neither.
[[nodiscard]] std::optional<names::GameKind> kunos_game_among(const std::vector<std::string>& programs);
[[nodiscard]] std::optional<names::GameKind> running_kunos_game();

// The game version that stands on the static page, where both games keep it.
[[nodiscard]] constexpr bool is_version_of_assetto_corsa(std::string_view version) {
    return version.starts_with("1.16");
}

}
