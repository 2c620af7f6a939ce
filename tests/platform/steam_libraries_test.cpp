#include "platform/steam_libraries.h"

#include "platform/find_path.h"
#include "platform/made_up_home.h"
#include "platform/vdf.h"

#include <gmock/gmock.h>

using namespace platform;
using testing::ElementsAre;
using Path = std::filesystem::path;

namespace {

using SteamLibraries = MadeUpHome;

TEST_F(SteamLibraries, are_steam_s_own_folder_and_those_it_lists) {
    EXPECT_TRUE(steam_libraries(home).empty());
    write(".steam/steam/steamapps/common/assettocorsa/acs.exe", "");
    const Path steam = home / ".steam/steam";
    EXPECT_THAT(steam_libraries(home), ElementsAre(steam));

    write("games/steamapps/common/AssettoCorsa/acs.exe", "");
    write(".steam/steam/steamapps/libraryfolders.vdf",
          "\"libraryfolders\"\n{\n\t\"contentstatsid\"\t\"7\"\n\t\"0\"\n\t{\n"
          "\t\t\"path\"\t\t\""
              + steam.generic_string() + "\"\n\t}\n\t\"1\" { \"path\" \"" + (home / "games").generic_string()
              + "\" \"apps\" { \"805550\" \"1\" } }\n}\n");
    EXPECT_THAT(steam_libraries(home), ElementsAre(steam, home / "games"));
    EXPECT_THAT(
        steam_game_folders(home, "assettocorsa"),
        ElementsAre(steam / "steamapps/common/assettocorsa", home / "games/steamapps/common/AssettoCorsa"));
    EXPECT_TRUE(steam_game_folders(home, "..").empty());

    write(".steam/steam/steamapps/libraryfolders.vdf", "\"libraryfolders\" {");
    EXPECT_THAT(steam_libraries(home), ElementsAre(steam));
}

TEST_F(SteamLibraries, names_are_found_in_any_letter_case_and_never_joined) {
    write("a/Content/Tracks/Spa/ai/fast_lane.ai", "");
    write("a/content/other", "");
    EXPECT_EQ(find_path(home, {"a", "CONTENT", "tracks", "spa"}), home / "a/Content/Tracks/Spa");
    EXPECT_EQ(find_path(home, {"a", "content", "other"}), home / "a/content/other") << "the exact name wins";
    for (const char* name : {"", ".", "..", "a/Content", "b"}) EXPECT_FALSE(find_path(home, {name})) << name;
}

TEST(Vdf, refuses_what_is_cut_short) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "Expected opening quote"},
        {"\"a\"", "Unexpected EOF"},
        {"\"a\" x", "Unexpected character: x"},
        {"\"a\" { ", "Unexpected EOF in dict"},
        {"\"a\" { ü", "Unexpected character in dict: ü"},
        {"\"a\" \"b", "Unexpected EOF in string"},
        {"\"a\" \"b\\", "Unexpected EOF in escape sequence"},
    };
    for (const auto& [text, error] : cases) EXPECT_EQ(parse_vdf(text).error().text, error);
    const auto nested = [](std::size_t depth) {
        std::string text;
        for (std::size_t i = 0; i < depth; ++i) text += "\"a\"{";
        return text + std::string(depth, '}');
    };
    EXPECT_TRUE(parse_vdf(nested(64)));
    EXPECT_FALSE(parse_vdf(nested(1) + std::string(5 << 20, ' '))) << "too large";
    for (const std::size_t depth : {std::size_t{65}, std::size_t{100'000}})
        EXPECT_EQ(parse_vdf(nested(depth)).error().text, "nested too deeply");

    const VdfValue value = parse_vdf(R"("a" { "path" "C:\\Games" "path" "D:\\x" "b" {} } rest)").value();
    EXPECT_EQ(*value.find("a")->find_text("path"), R"(D:\x)");
    EXPECT_EQ(value.find("a")->find_text("b"), nullptr);
}

}
