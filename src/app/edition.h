#pragma once
#include "names/edition.h"

#include <span>
#include <string_view>

namespace app {

// VITE_APP_MODE=broadcast, in any letter case, starts the broadcast edition.
[[nodiscard]] names::Edition edition_from_environment();

// The argument of a shortcut to that edition: it sets the variable, for this process alone.
inline constexpr std::string_view broadcast_argument{"--broadcast"};
void choose_edition(std::span<const char* const> arguments);

}
