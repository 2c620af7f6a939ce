#pragma once
#include <cstdint>
#include <string>
#include <string_view>

class Texts;
namespace driving {
struct DriverSessionContext;
}

namespace loop {

// How the race engineer greets the driver, by what lies behind them: a stranger, a friend after a long break,
// or somebody who knows every stone of the track. Empty: there is nothing to say. `track` as it is spoken.
// `has_an_aim`: the session is no practice, or part of a training plan. `chance`: any number; it chooses
// between sentences that fit equally well.
[[nodiscard]] std::string session_intro_line(const Texts& texts, const driving::DriverSessionContext& driver,
                                             const std::string& track, std::string_view voice_id,
                                             bool has_an_aim, std::uint64_t chance);

// "3 months ago"
[[nodiscard]] std::string tev_days_phrase(const Texts& texts, std::uint64_t days);

}
