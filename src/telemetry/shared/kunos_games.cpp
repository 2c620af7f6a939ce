#include "telemetry/shared/kunos_games.h"

#include "base/text.h"
#include "platform/processes.h"

#include <algorithm>
#include <array>

namespace telemetry {
namespace {

template <std::size_t n>
std::optional<std::string> first_among(const std::vector<std::string>& programs,
                                       const std::array<std::string_view, n>& wanted) {
    for (const std::string& program : programs)
        if (std::string name = lower_ascii(program); std::ranges::find(wanted, name) != wanted.end())
            return name;
    return std::nullopt;
}

}

std::optional<std::string> competizione_among(const std::vector<std::string>& programs) {
    return first_among<2>(programs, {"ac2-win64-shipping.exe", "acc.exe"});
}

std::optional<names::GameKind> kunos_game_among(const std::vector<std::string>& programs) {
    using enum names::GameKind;
    const bool ac = first_among<3>(programs, {"acs.exe", "acs_x86.exe", "ac.exe"}).has_value();
    const bool acc = competizione_among(programs).has_value();
    if (ac == acc) return std::nullopt;
    return ac ? AC : ACC;
}

std::optional<names::GameKind> running_kunos_game() { return kunos_game_among(platform::running_programs()); }

}
