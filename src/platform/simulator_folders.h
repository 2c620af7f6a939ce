#pragma once
#include "names/games.h"

#include <cstdint>
#include <filesystem>
#include <initializer_list>
#include <optional>
#include <string_view>

namespace platform {

// The known folders of Windows. Under Proton each game has its own, inside its Wine prefix.
enum class KnownFolder : std::uint8_t { documents, saved_games, profile };

// Where this game sees that folder: in the prefix that it runs in now, else in the one that a Steam below
// `home` keeps for it. None: there is no such prefix, as before the game's first start. Nothing is created.
// Takes milliseconds, so not for the loop. Go on with `find_path`: games write names in any letter case.
[[nodiscard]] std::optional<std::filesystem::path> simulator_folder(const std::filesystem::path& home,
                                                                    names::GameKind game, KnownFolder folder);

// For F1, which is another game to Steam every year: what lies at these names below the Documents of any
// prefix, the one that was used last first.
[[nodiscard]] std::optional<std::filesystem::path> find_in_any_documents(
    const std::filesystem::path& home, std::initializer_list<std::string_view> names);

}
