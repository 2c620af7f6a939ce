#include "platform/steam_libraries.h"

#include "platform/find_path.h"
#include "platform/read_file.h"
#include "platform/vdf.h"

#include <algorithm>

namespace platform {
namespace {

using Path = std::filesystem::path;

bool is_number(std::string_view text) {
    return text.find_first_not_of("0123456789") == std::string_view::npos;
}

}

std::optional<Path> steam_folder(const Path& home) {
    for (const char* place :
         {".local/share/Steam", ".steam/steam", ".steam/root",
          ".var/app/com.valvesoftware.Steam/.local/share/Steam", "snap/steam/common/.local/share/Steam"})
        if (std::error_code ignored; std::filesystem::is_directory(home / place / "steamapps", ignored))
            return home / place;
    return std::nullopt;
}

Path steam_library_list(const Path& steam) { return steam / "steamapps/libraryfolders.vdf"; }

// Steam numbers its libraries: "0" { "path" "/games/steam" ... }
Result<std::vector<Path>> listed_steam_libraries(const Path& steam) {
    const VdfValue list =
        TRY(read_vdf_dictionary(steam_library_list(steam), {"libraryfolders", "LibraryFolders"}));
    std::vector<Path> libraries;
    for (const auto& [key, library] : list.entries)
        if (const std::string* path = library.find_text("path"); path && is_number(key))
            libraries.emplace_back(*path);
    return libraries;
}

std::vector<Path> steam_libraries(const Path& home) {
    const auto steam = steam_folder(home);
    if (!steam) return {};
    std::vector<Path> libraries{*steam};
    for (const Path& library : listed_steam_libraries(*steam).value_or(std::vector<Path>())) {
        std::error_code ignored;
        const bool is_known = std::ranges::any_of(libraries, [&](const Path& known) {
            return std::filesystem::equivalent(known, library, ignored);
        });
        if (!is_known) libraries.push_back(library);
    }
    return libraries;
}

std::vector<Path> steam_game_folders(const Path& home, std::string_view folder_name) {
    std::vector<Path> folders;
    for (const Path& library : steam_libraries(home))
        if (const auto folder = find_path(library, {"steamapps", "common", folder_name}))
            folders.push_back(*folder);
    return folders;
}

}
