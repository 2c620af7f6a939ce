#include "performance/lmu_plugin.h"

#include "base/digest.h"
#include "base/texts.h"
#include "performance/installs.h"
#include "performance/made_up_steam.h"
#include "platform/read_file.h"

#include <gmock/gmock.h>

namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::StartsWith;

class LmuPlugin : public MadeUpSteam {
protected:
    const std::string library = "rFactor2SharedMemoryMapPlugin64.dll";
    const Path registry = lmu / "userdata/player/CustomPluginVariables.json";
    const Texts texts{1};
    const ManualClock clock;
    performance::LmuPlugin plugin{home, {home / "resources", sha256_hex("library")}, texts, clock};

    void install_game() const { write(lmu / "Bin64/Le Mans Ultimate.exe", ""); }
    void ship() const { write("resources/plugins/" + library, "library"); }
    [[nodiscard]] std::string content(const Path& file) const {
        return platform::read_file(home / file).value_or("none");
    }
};

TEST_F(LmuPlugin, a_manifest_leads_nowhere_but_to_a_game_of_its_library) {
    write("elsewhere/Le Mans Ultimate.exe", "");
    for (const char* folder : {"LMU", "a..b", "C:", "tab\tbed"})
        write(steamapps / "common" / folder / "le mans ultimate.exe", "");
    write(steamapps / "common/empty/readme.txt", "");
    fs::create_symlink(home / "elsewhere", home / steamapps / "common/link");
    for (const char* name : {"../../../../elsewhere", "link", "empty", "a..b", "C:", "tab\tbed", ""}) {
        write_manifest("1574250", name);
        EXPECT_EQ(performance::find_lmu_game_folder(home), std::nullopt) << name;
    }
    install_game();
    EXPECT_EQ(performance::find_lmu_game_folder(home), home / lmu);
    write_manifest("1574250", " LMU ");
    EXPECT_EQ(performance::find_lmu_game_folder(home), home / steamapps / "common/LMU");
}

TEST_F(LmuPlugin, says_what_it_lacks) {
    EXPECT_EQ(plugin.check_lmu_plugin_status().error, "Le Mans Ultimate installation not found");
    EXPECT_EQ(plugin.install_lmu_plugin().message, texts.translate("plugin.dll_missing"));
    ship();
    EXPECT_THAT(plugin.install_lmu_plugin().message, StartsWith("Le Mans Ultimate was not found"));
}

TEST_F(LmuPlugin, is_enabled_only_by_a_one) {
    install_game();
    for (const auto& [value, valid] :
         {std::pair("1", true), {R"("1")", true}, {"1.0", false}, {"true", false}, {"0", false}}) {
        write(registry, fmt::format(R"({{"{}":{{" Enabled":{}}}}})", library, value));
        EXPECT_EQ(plugin.check_lmu_plugin_status().config_valid, valid) << value;
    }
}

TEST_F(LmuPlugin, keeps_the_other_plug_ins_and_the_library_that_a_running_game_holds) {
    install_game();
    ship();
    write(registry, "\xEF\xBB\xBF{\"Other.dll\":{\"Gain\":0.5}}");
    write(lmu / "plugins" / library, "old");
    std::ifstream held(home / lmu / "plugins" / library);
    EXPECT_TRUE(plugin.install_lmu_plugin().success);
    EXPECT_EQ(content(lmu / "plugins" / library), "library");
    EXPECT_EQ(std::string(std::istreambuf_iterator(held), {}), "old");
    EXPECT_THAT(content(registry),
                StartsWith("{\n  \"Other.dll\": {\n    \"Gain\": 0.5\n  },\n  \"" + library
                           + "\": {\n    \" Enabled\": 1,\n    \"DebugISIInternals\": 0,"));
}

TEST_F(LmuPlugin, overwrites_no_registry_that_it_cannot_read) {
    install_game();
    ship();
    write(registry, "[1]");
    EXPECT_TRUE(plugin.install_lmu_plugin().success);
    EXPECT_EQ(content(registry.string() + ".backup.1773480605"), "[1]");

    fs::remove(home / registry);
    write(registry / "file", "");
    const auto result = plugin.install_lmu_plugin();
    EXPECT_TRUE(result.dll_copied && !result.config_updated && !result.success);
    EXPECT_THAT(result.message, HasSubstr("Config update failed: Failed to read config file: "));
}

}
