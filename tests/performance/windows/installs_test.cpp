#include "performance/installs.h"

#include "platform/folders.h"
#include "platform/replace_file.h"

#include <gtest/gtest.h>

namespace {

TEST(Installs, le_mans_ultimate_is_found_without_steam) {
    const std::filesystem::path home = platform::home_folder().value();
    EXPECT_EQ(performance::find_lmu_game_folder(home), std::nullopt);
    for (const char* place : {"C:\\Program Files\\Le Mans Ultimate",
                              "C:\\Program Files\\Steam\\steamapps\\common\\Le Mans Ultimate"}) {
        const std::filesystem::path game = place;
        create_directories(game / "Bin64");
        EXPECT_NE(performance::find_lmu_game_folder(home), game) << "it lacks the game's program";
        ASSERT_TRUE(platform::replace_file(game / "Bin64/Le Mans Ultimate.exe", ""));
        EXPECT_EQ(performance::find_lmu_game_folder(home), game);
        EXPECT_EQ(performance::find_lmu_install(home), game);
    }
}

}
