#include "lan_servers/acc_hook/installation.h"

#include "base/log.h"
#include "lan_servers/acc_hook/steam_home.h"

#include <gtest/gtest.h>

namespace lan_servers {
namespace {

namespace fs = std::filesystem;

struct Installation : testing::Test, SteamHome {
    LogCapture log;
    [[nodiscard]] std::string error() const {
        const auto found = find_acc(home);
        return found ? "found at " + found->string() : found.error().text;
    }
};

TEST_F(Installation, is_found_in_a_second_library_and_only_looked_for_once) {
    const AccInstallation acc(home);
    EXPECT_EQ(acc.folder(), game);
    EXPECT_TRUE(log.has("[ACC_HOOK] Found 2 Steam library folder(s)\nINFO [ACC_HOOK]   - " + steam.string()
                        + "\nINFO [ACC_HOOK]   - " + library.string() + "\n"));
    fs::remove_all(home);
    const std::string told = log.text();
    EXPECT_EQ(acc.folder(), game);
    EXPECT_EQ(log.text(), told);
}

TEST_F(Installation, missing_says_why) {
    const Path manifest = library / "steamapps/appmanifest_805550.acf";
    const Path list = steam / "steamapps/libraryfolders.vdf";
    fs::remove_all(game);
    EXPECT_EQ(error(), "ACC not found in any Steam library");
    EXPECT_TRUE(log.has("ACC manifest found but directory doesn't exist: " + game.string()));

    const std::tuple<Path, std::string, std::string> cases[] = {
        {manifest, R"("AppState" { })", "Invalid ACC manifest: missing installdir"},
        {manifest, R"("AppState" { "installdir" { } })", "Invalid ACC manifest: missing installdir"},
        {manifest, R"("AppState" "805550")", "Failed to parse VDF file: 'AppState' is not a dictionary"},
        {manifest, R"("Other" { })", "Failed to parse VDF file: Missing 'AppState' key"},
        {manifest, R"("AppState" { "a)", "Failed to parse VDF file: Unexpected EOF in string"},
        {list, R"("LibraryFolders" { "0" "x" "one" { "path" "/" } })", "ACC not found in any Steam library"},
        {list, R"("folders" { })", "Failed to parse VDF file: Missing 'libraryfolders' key"},
    };
    for (const auto& [file, text, expected] : cases) {
        write(file, text);
        EXPECT_EQ(error(), expected) << text;
    }
    fs::remove(list);
    fs::create_directory(list);
    EXPECT_EQ(error(), "Failed to read file: Is a directory");
    fs::remove_all(steam);
    EXPECT_EQ(error(), "Steam not found in registry");
}

TEST_F(Installation, a_manifest_leads_nowhere_but_to_the_library_s_own_games) {
    const Path elsewhere = library / "steamapps/elsewhere";
    fs::create_directory(elsewhere);
    fs::create_directory_symlink(elsewhere, game.parent_path() / "link");
    for (const std::string& name : {std::string(".."), std::string("../elsewhere"), elsewhere.string(),
                                    std::string("link"), std::string(), game.filename().string() + "/."}) {
        write_manifest(name);
        EXPECT_EQ(error(), "ACC not found in any Steam library") << name;
    }
}

TEST_F(Installation, without_a_list_only_steam_s_own_folder_counts) {
    fs::remove(steam / "steamapps/libraryfolders.vdf");
    EXPECT_EQ(error(), "ACC not found in any Steam library");
    EXPECT_TRUE(log.has("libraryfolders.vdf not found, using Steam path only"));
    fs::remove(steam / "steamapps");
    fs::rename(library / "steamapps", steam / "steamapps");
    EXPECT_EQ(find_acc(home), steam / "steamapps/common" / game.filename());
}

}
}
