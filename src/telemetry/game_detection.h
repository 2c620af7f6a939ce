#pragma once
#include "names/games.h"
#include "platform/shared_memory.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace telemetry {

// What a look at the machine shows of the simulators that run for this account.
struct GameEvidence {
    std::vector<std::string> programs;                        // file names of what runs
    std::function<bool(std::string_view name)> block_in_use;  // shared memory, held by a running program
    std::function<std::string()> kunos_version;               // from the static page that ACC and AC share
};

// The simulators that run now, without connecting to one. Where one has to be chosen, it is the first.
[[nodiscard]] std::vector<names::GameKind> running_games(const GameEvidence& evidence);
[[nodiscard]] GameEvidence look_for_games(const platform::BlockSource& source);

// Those whose program runs, though it may not tell of anything yet, or not any more.
[[nodiscard]] std::vector<names::GameKind> open_games(const std::vector<std::string>& programs);

// Whether its program runs, on this machine and for this account.
[[nodiscard]] bool is_running(names::GameKind game, const std::vector<std::string>& programs);
[[nodiscard]] bool is_running(names::GameKind game);
// Two accounts may be signed in at once, each with a program of ours, and a port belongs to the whole
// computer: what the game sends there is the other one's then.
[[nodiscard]] bool runs_for_another_account(names::GameKind game);

// As installed F1, Automobilista 2 and Forza send nothing, until somebody switches their telemetry on in the
// menus, and Le Mans Ultimate until it has loaded a plug-in. For one that runs, and that the program does not
// hear. F1 is silent in its menus, too: who has driven it probably has it on.
[[nodiscard]] bool is_telemetry_off(names::GameKind game, const GameEvidence& evidence, bool was_driven);

// The game version that the static page holds.
[[nodiscard]] std::string kunos_game_version(const platform::BlockSource& source);

}
