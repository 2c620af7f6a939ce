#pragma once
#include "telemetry/ac_evo/pages.h"

#include <optional>
#include <string_view>

// The game names the phases of a session in words.
namespace telemetry::ac_evo {

[[nodiscard]] bool is_before_start(std::string_view phase);
[[nodiscard]] bool is_ending(std::string_view phase);

// The waiting flag is set before the start and after the finish; this is after.
[[nodiscard]] bool is_after_finish(const Pages& pages);

// At both times the game covers its picture with a list of the players. `has_driven_on`: the player has
// crossed the line once more since the finish.
[[nodiscard]] bool hides_overlays(const Pages& pages, bool has_driven_on);

[[nodiscard]] std::optional<std::uint8_t> type_of_session(const Pages& pages);

}
