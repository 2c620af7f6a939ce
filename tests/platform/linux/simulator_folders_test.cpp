#include "platform/simulator_folders.h"

#include "platform/made_up_home.h"

#include <fmt/core.h>

namespace fs = std::filesystem;
using namespace platform;
using names::GameKind;

namespace {

class SimulatorFolders : public MadeUpHome {
protected:
    SimulatorFolders() {
        write(".steam/steam/steamapps/libraryfolders.vdf",
              fmt::format(R"("libraryfolders" {{ "1" {{ "path" "{}/games" }} }})", home.string()));
    }

    // Its user's folder
    Path make_prefix(const Path& place) const {
        fs::create_directories(home / place / "drive_c/users/steamuser/documents");
        fs::create_directories(home / place / "dosdevices");
        fs::create_symlink("../drive_c", home / place / "dosdevices/c:");
        write(place / "user.reg", "WINE REGISTRY Version 2\n");
        return home / place / "drive_c/users/steamuser";
    }
    void register_folders(const std::string& lines) const {
        write(acc / "user.reg", R"([Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Other] 1
"Personal"="C:\\users"

[Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders] 1700000000
#time=1da
)" + lines);
    }
    void make_old(const Path& prefix) const {
        fs::last_write_time(home / prefix / "user.reg",
                            fs::file_time_type::clock::now() - std::chrono::hours(1));
    }
    [[nodiscard]] std::optional<Path> of_acc(KnownFolder folder) const {
        return simulator_folder(home, GameKind::ACC, folder);
    }

    const Path acc = "games/steamapps/compatdata/805550/pfx";
};

TEST_F(SimulatorFolders, are_none_without_a_prefix_and_nothing_is_created) {
    make_prefix("games/steamapps/compatdata/244210/pfx");
    EXPECT_EQ(of_acc(KnownFolder::documents), std::nullopt);
    EXPECT_EQ(simulator_folder(home, GameKind::Forza, KnownFolder::profile), std::nullopt);
    EXPECT_FALSE(fs::exists(home / acc.parent_path()));
}

TEST_F(SimulatorFolders, lie_in_the_prefix_of_a_second_library_in_any_letter_case) {
    const Path user = make_prefix(acc);
    EXPECT_EQ(of_acc(KnownFolder::documents), user / "documents");
    EXPECT_EQ(of_acc(KnownFolder::saved_games), user / "Saved Games");
    EXPECT_EQ(of_acc(KnownFolder::profile), user);
    EXPECT_FALSE(fs::exists(user / "Saved Games"));
}

TEST_F(SimulatorFolders, are_those_of_the_prefix_used_last_in_any_steam) {
    const Path flatpak =
        ".var/app/com.valvesoftware.Steam/.local/share/Steam/steamapps/compatdata/805550/pfx";
    make_prefix(acc);
    const Path user = make_prefix(flatpak);
    make_old(acc);
    EXPECT_EQ(of_acc(KnownFolder::profile), user);
}

TEST_F(SimulatorFolders, follow_the_registry) {
    make_prefix(acc);
    fs::create_directories(home / "disk/Müller 1/papers");
    fs::create_directories(home / acc / "drive_c/users/ann/Saves");
    fs::create_symlink(home / "disk", home / acc / "dosdevices/d:");
    register_folders(R"("AppData"="C:\\users\\ann\\AppData\\Roaming"
"Personal"="D:\\M\xfcller 1\\Papers"
"{4C5C32FF-BB9D-43B0-B5B4-2D72E54EAAA4}"="C:\\Users\\\x0061nn\\Saves\\"
)");
    EXPECT_EQ(of_acc(KnownFolder::documents), home / "disk/Müller 1/papers");
    EXPECT_EQ(of_acc(KnownFolder::saved_games), home / acc / "drive_c/users/ann/Saves");
    EXPECT_EQ(of_acc(KnownFolder::profile), home / acc / "drive_c/users/ann");
}

TEST_F(SimulatorFolders, are_in_the_usual_place_when_the_registry_is_of_no_use) {
    const Path user = make_prefix(acc);
    for (const std::string& lines : std::initializer_list<std::string>{
             R"("Personal"="C:\\users)", R"("Personal"="C:\\users\)", R"("Personal"="C:\\users\x)",
             R"("Personal"="Q:\\users")", R"("Personal"="C:\\..\\dosdevices")", R"("Personal"="")",
             R"("Personal"="C:\\users")" + std::string(17 << 20, ' ')}) {
        register_folders(lines);
        EXPECT_EQ(of_acc(KnownFolder::documents), user / "documents") << lines.substr(0, 40);
    }
}

TEST_F(SimulatorFolders, a_file_of_f1_is_looked_for_in_every_prefix) {
    make_prefix(acc);
    const Path f1 = ".steam/steam/steamapps/compatdata/3059520/pfx";
    const Path file = make_prefix(f1) / "documents/my games/F1 25/settings.xml";
    write(file, "");
    make_old(f1);
    EXPECT_EQ(find_in_any_documents(home, {"My Games", "F1 25", "settings.xml"}), file);
    EXPECT_EQ(find_in_any_documents(home, {"My Games", "F1 24", "settings.xml"}), std::nullopt);
}

}
