#include "telemetry/shared/kunos_games.h"

#include "base/text.h"
#include "names/windows_games.h"
#include "platform/processes.h"

#include <algorithm>

namespace telemetry {
namespace {

std::optional<std::string> first_among(const std::vector<std::string>& programs, names::GameKind game) {
    const auto found = std::ranges::find(programs, game, names::game_of_program);
    return found == programs.end() ? std::nullopt : std::optional(lower_ascii(*found));
}

}

std::optional<std::string> competizione_among(const std::vector<std::string>& programs) {
    return first_among(programs, names::GameKind::ACC);
}

std::optional<names::GameKind> kunos_game_among(const std::vector<std::string>& programs) {
    using enum names::GameKind;
    const bool ac = first_among(programs, AC).has_value();
    const bool acc = competizione_among(programs).has_value();
    if (ac == acc) return std::nullopt;
    return ac ? AC : ACC;
}

std::optional<names::GameKind> running_kunos_game() {
    return kunos_game_among(platform::programs_of_this_account());
}

}
