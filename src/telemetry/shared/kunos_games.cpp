#include "telemetry/shared/kunos_games.h"

#include "base/text.h"
#include "platform/processes.h"

#include <algorithm>
#include <array>

namespace telemetry {

std::optional<names::GameKind> kunos_game_among(const std::vector<std::string>& programs) {
    using enum names::GameKind;
    constexpr std::array<std::string_view, 3> assetto_corsa{"acs.exe", "acs_x86.exe", "ac.exe"};
    constexpr std::array<std::string_view, 2> competizione{"ac2-win64-shipping.exe", "acc.exe"};
    bool ac = false, acc = false;
    for (const std::string& program : programs) {
        const std::string name = lower_ascii(program);
        ac |= std::ranges::find(assetto_corsa, name) != assetto_corsa.end();
        acc |= std::ranges::find(competizione, name) != competizione.end();
    }
    if (ac == acc) return std::nullopt;
    return ac ? AC : ACC;
}

std::optional<names::GameKind> running_kunos_game() { return kunos_game_among(platform::running_programs()); }

}
