#include "platform/steam_libraries.h"

#include "platform/find_path.h"
#include "platform/vdf.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <optional>

namespace platform {
namespace {

using Path = std::filesystem::path;

std::optional<Path> steam_folder(const Path& home) {
    for (const char* place :
         {".local/share/Steam", ".steam/steam", ".steam/root",
          ".var/app/com.valvesoftware.Steam/.local/share/Steam", "snap/steam/common/.local/share/Steam"})
        if (std::error_code ignored; std::filesystem::is_directory(home / place / "steamapps", ignored))
            return home / place;
    return std::nullopt;
}

// Steam numbers its libraries: "0" { "path" "/games/steam" ... }
std::vector<Path> listed_libraries(const Path& steam) {
    std::ifstream file(steam / "steamapps/libraryfolders.vdf", std::ios::binary);
    const auto document = parse_vdf(std::string(std::istreambuf_iterator(file), {}));
    if (!document) return {};
    std::vector<Path> libraries;
    for (const VdfEntry& library : document->entries.front().value.entries)
        if (const std::string* path = library.value.find_text("path")) libraries.emplace_back(*path);
    return libraries;
}

}

std::vector<Path> steam_libraries(const Path& home) {
    const auto steam = steam_folder(home);
    if (!steam) return {};
    std::vector<Path> libraries{*steam};
    for (const Path& library : listed_libraries(*steam)) {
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
