/*
 * Lays out a temporary home in which Steam's own folder holds the list of libraries, while the
 * game and its manifest lie in a second library. Constructing it writes the whole layout,
 * write_manifest can then name another install folder, and destruction removes the tree.
 */
#pragma once
#include "new_folder.h"

#include <fstream>
#include <iterator>
#include <string>

namespace lan_servers {

// A home whose Steam keeps Assetto Corsa Competizione in a second library.
struct SteamHome {
    using Path = std::filesystem::path;

    // Members are initialised in the order declared, so home must stay ahead of the paths built
    // from it.
    Path home = new_folder("home"), steam = home / ".local/share/Steam", library = home / "games/steam";
    Path game = library / "steamapps/common/Assetto Corsa Competizione";

    SteamHome() {
        std::filesystem::create_directories(game);
        write(steam / "steamapps/libraryfolders.vdf",
              R"("libraryfolders" { "contentstatsid" "1" "0" { "path" ")" + steam.generic_string()
                  + R"(" } "1" { "path" ")" + library.generic_string() + R"(" } })");
        write_manifest(game.filename().string());
    }
    ~SteamHome() { std::filesystem::remove_all(home); }
    SteamHome(const SteamHome&) = delete;
    SteamHome& operator=(const SteamHome&) = delete;

    void write_manifest(const std::string& folder) const {
        write(library / "steamapps/appmanifest_805550.acf",
              R"("AppState" { "appid" "805550" "installdir" ")" + folder + "\" }");
    }
    static void write(const Path& file, const std::string& text) {
        std::filesystem::create_directories(file.parent_path());
        // The temporary stream closes at the end of this statement, so the text can be read back
        // as soon as write returns.
        std::ofstream(file, std::ios::binary) << text;
    }
    static std::string read(const Path& file) {
        std::ifstream text(file, std::ios::binary);
        return {std::istreambuf_iterator(text), {}};
    }
};

}
