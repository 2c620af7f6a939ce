#pragma once
#include "names/games.h"
#include "platform/processes.h"

namespace platform::wine {

// A process of a simulator that runs under Wine or Proton. A game may have several: a launcher, and itself.
struct RunningGame {
    names::GameKind kind;
    Process process;
    std::filesystem::path prefix;  // as the game calls it; empty when that cannot be learnt
};

[[nodiscard]] std::vector<RunningGame> running_games(const std::vector<Process>& processes);

// The prefix that a process of Wine works in, as that process calls it. Empty: it does not tell.
[[nodiscard]] std::filesystem::path prefix_of(const Process& process);

}
