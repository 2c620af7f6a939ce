/*
 * Sends wrong updates to the settings commands and checks that neither the file nor the
 * configuration in memory moves, then sends a good one to show that the comparison can notice a
 * change.
 */
#include "commands/all.h"
#include "settings/temporary_settings.h"

#include <gtest/gtest.h>

namespace commands {
namespace {

TEST(SettingsCommands, a_wrong_update_changes_nothing) {
    settings::TemporarySettings folder;
    const auto store = folder.start();
    Commands commands;
    add_settings(commands);
    const auto ask = [&](const char* name, const char* arguments) {
        return commands.find(name)->run({.command = name, .arguments = arguments}, Modules(*store));
    };
    // Both states are taken before the first wrong call, and every later comparison is made
    // against them.
    const std::string file = folder.file(), config = ask("get_config", "{}").json;
    const std::pair<const char*, const char*> cases[] = {
        {"{}", R"("invalid args `updates` for command `update_config`: missing field `updates`")"},
        {R"({"updates":{"audio":{"volume":"loud"}}})",
         R"("Failed to deserialize merged config: invalid type: string \"loud\", expected f32")"},
    };
    for (const auto& [arguments, text] : cases) {
        const Answer answer = ask("update_config", arguments);
        EXPECT_FALSE(answer.succeeded);
        EXPECT_EQ(answer.json, text);
    }
    // An update may name a few fields and is merged into what is there, but save_config wants the
    // whole configuration and refuses one with gaps.
    EXPECT_TRUE(
        ask("save_config", R"({"config":{}})")
            .json.starts_with(R"("invalid args `config` for command `save_config`: missing field `)"));
    EXPECT_EQ(folder.file(), file);
    EXPECT_EQ(ask("get_config", "{}").json, config);
    // The answer lists the sections that the update touched.
    EXPECT_EQ(ask("update_config", R"({"updates":{"audio":{"volume":0.5}}})").json, R"(["audio"])");
    EXPECT_NE(folder.file(), file);
}

}
}
