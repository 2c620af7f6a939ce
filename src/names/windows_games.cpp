/*
 * Finds a game in the windows_games table by its kind or by a program's file name. Only the file
 * name is lowered, so patterns must be in lower case.
 */
#include "names/windows_games.h"

#include "base/text.h"

#include <algorithm>

namespace names {
namespace {

bool matches(std::string_view name, std::string_view pattern) {
    const std::size_t star = pattern.find('*');
    if (star == std::string_view::npos) return !pattern.empty() && name == pattern;
    // The ending is sought behind the beginning, so they can't overlap: "ab*bc" doesn't fit "abc".
    return name.starts_with(pattern.substr(0, star)) && name.substr(star).ends_with(pattern.substr(star + 1));
}

}

const WindowsGame* windows_game(GameKind kind) {
    const auto* found = std::ranges::find(windows_games, kind, &WindowsGame::kind);
    return found == windows_games.end() ? nullptr : found;
}

std::optional<GameKind> game_of_program(std::string_view file_name) {
    const std::string name = lower_ascii(file_name);
    for (const WindowsGame& game : windows_games)
        if (std::ranges::any_of(game.programs, [&](std::string_view each) { return matches(name, each); }))
            return game.kind;
    return std::nullopt;
}

}
