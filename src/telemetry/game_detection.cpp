#include "telemetry/game_detection.h"

#include "base/text.h"
#include "names/windows_games.h"
#include "platform/processes.h"
#include "telemetry/shared/kunos_games.h"

#include <algorithm>
#include <array>

namespace telemetry {

using names::GameKind;

namespace {

using Programs = std::vector<std::string>;

// F1_24.exe, but not F1.exe or f1_beta.exe
bool runs_f1(const Programs& programs) {
    return std::ranges::any_of(programs, [](const std::string& program) {
        std::string_view year = program;
        if (!lower_ascii(year).starts_with("f1_") || !lower_ascii(year).ends_with(".exe")) return false;
        year = year.substr(3, year.size() - 7);
        return !year.empty() && year.find_first_not_of("0123456789") == std::string_view::npos;
    });
}

// The second is Steam's, the third the Store's.
bool runs_forza(const Programs& programs) {
    constexpr std::string_view names[] = {"forzamotorsport.exe", "forza_steamworks_release_final.exe",
                                          "forza_gaming.desktop.x64_release_final.exe"};
    return std::ranges::any_of(programs, [&](const std::string& program) {
        return std::ranges::find(names, lower_ascii(program)) != std::end(names);
    });
}

std::optional<GameKind> acc_or_ac(const GameEvidence& evidence) {
    if (const auto by_process = kunos_game_among(evidence.programs)) return by_process;
    const std::string version = evidence.kunos_version();
    if (version.empty()) return std::nullopt;
    return is_version_of_assetto_corsa(version) ? GameKind::AC : GameKind::ACC;
}

}

bool is_running(GameKind game, const Programs& programs) {
    if (game == GameKind::F1) return runs_f1(programs);
    if (game == GameKind::Forza) return runs_forza(programs);
    return std::ranges::find(programs, game, names::game_of_program) != programs.end();
}

bool is_running(GameKind game) { return is_running(game, platform::programs_of_this_account()); }

bool runs_for_another_account(GameKind game) {
    return is_running(game, platform::running_programs()) && !is_running(game);
}

std::string kunos_game_version(const platform::BlockSource& source) {
    constexpr std::size_t begin = 30, end = 60;  // 15 UTF-16 units
    std::array<std::byte, end> page{};
    if (!platform::SharedBlock("acpmf_static", source).copy(page)) return {};
    std::string version;
    for (std::size_t i = begin; i < end && page[i] != std::byte{0}; i += 2) {
        const bool ascii = page[i + 1] == std::byte{0} && page[i] < std::byte{0x80};
        version += ascii ? static_cast<char>(page[i]) : '?';
    }
    return version;
}

std::vector<GameKind> running_games(const GameEvidence& evidence) {
    const bool kunos = evidence.block_in_use("acpmf_graphics");
    const bool assetto_corsa = kunos_game_among(evidence.programs) == GameKind::AC;
    const bool competizione = kunos && acc_or_ac(evidence) != GameKind::AC;
    // In the order in which one is chosen, and whether it can tell of itself by now. The program is enough
    // for those without a block, and for LMU, whose blocks come with a plug-in that may be missing.
    const std::pair<GameKind, bool> looks[] = {
        {GameKind::ACC, competizione},
        {GameKind::ACEvo, evidence.block_in_use("acevo_pmf_graphics")},
        {GameKind::AC, (kunos && !competizione) || assetto_corsa},
        {GameKind::AMS2, true},
        {GameKind::Forza, true},
        {GameKind::F1, true},
        {GameKind::IRacing, evidence.block_in_use("IRSDKMemMapFileName")},
        {GameKind::LMU, true},
        {GameKind::RaceRoom, evidence.block_in_use("$R3E")},
    };
    std::vector<GameKind> running;
    // On Windows other tools for sim racers make a game's blocks before it runs, and keep them after its end.
    for (const auto& [game, can_tell] : looks)
        if (can_tell && is_running(game, evidence.programs)) running.push_back(game);
    return running;
}

std::vector<GameKind> open_games(const Programs& programs) {
    std::vector<GameKind> open;
    for (const names::Game& game : names::games)
        if (is_running(game.kind, programs)) open.push_back(game.kind);
    return open;
}

GameEvidence look_for_games(const platform::BlockSource& source) {
    return {.programs = platform::programs_of_this_account(),
            .block_in_use =
                [source](std::string_view name) { return platform::shared_block_in_use(name, source); },
            .kunos_version = [source] { return kunos_game_version(source); }};
}

bool is_telemetry_off(GameKind game, const GameEvidence& evidence, bool was_driven) {
    if (!is_running(game, evidence.programs)) return false;
    if (game == GameKind::AMS2) return !evidence.block_in_use("$pcars2$");
    if (game == GameKind::LMU) return !evidence.block_in_use("$rFactor2SMMP_Telemetry$");
    return game == GameKind::Forza || (game == GameKind::F1 && !was_driven);
}

}
