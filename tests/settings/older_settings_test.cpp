#include "settings/older_settings.h"

#include "base/log.h"
#include "settings/key_names.h"

#include <gtest/gtest.h>

namespace settings {
namespace {

TEST(OlderSettings, models_and_voices_become_todays) {
    const LogCapture log;
    const std::array<std::string, 4> models[] = {
        {"Q8", "anywhere", "3B", "models/llama-3.2/llama-3.2-3b-instruct-Q4_K_M.gguf"},
        {"7B", "anywhere", "1B", "models/llama-3.2/llama-3.2-1b-instruct-Q4_K_M.gguf"},
        {"3B", "models/old/x.gguf", "3B", "models/llama-3.2/llama-3.2-3b-instruct-Q4_K_M.gguf"},
        {"1B", "/data/models/llama-3.2/mine.gguf", "1B", "/data/models/llama-3.2/mine.gguf"}};
    for (const auto& [size, path, new_size, new_path] : models) {
        Config config;
        config.ai_coach.model_size = config.commentary.model_size = size;
        config.ai_coach.model_path = path;
        bring_up_to_date(config);
        EXPECT_EQ(config.ai_coach.model_size, new_size);
        EXPECT_EQ(config.ai_coach.model_path, new_path);
        EXPECT_EQ(config.commentary.model_size, size == "1B" ? "1B" : "3B");
    }
    Config config;
    config.audio.voice_pack = config.ai_coach.tts_voice = config.commentary.voice = "en_GB-alan";
    config.commentary.analyst_voice = "F_2";
    bring_up_to_date(config);
    EXPECT_EQ(config.audio.voice_pack + config.ai_coach.tts_voice + config.commentary.voice, "M13M13M13");
    EXPECT_EQ(config.commentary.analyst_voice, "F_2");
    EXPECT_TRUE(log.has("[CONFIG] Migrating legacy audio.voice_pack 'en_GB-alan' -> M13 (Tev)\n"));
}

TEST(OlderSettings, the_push_to_talk_button_becomes_a_binding) {
    Config config;
    bring_up_to_date(config);
    EXPECT_TRUE(config.ai_coach.action_bindings.empty());

    config.ai_coach.ptt_button = KeyboardButton{67, "F9"};
    bring_up_to_date(config);
    bring_up_to_date(config);
    const std::vector<ActionBinding> expected{{ButtonAction::push_to_talk, KeyboardButton{120, "F9"}}};
    EXPECT_EQ(config.ai_coach.action_bindings, expected);
    EXPECT_EQ(config.ai_coach.ptt_button, expected.front().button);
}

TEST(OlderSettings, the_code_of_a_key_follows_from_its_name) {
    const LogCapture log;
    const std::tuple<std::uint32_t, const char*, std::uint32_t> keys[] = {
        {30, "KeyA", 65}, {65, "KeyA", 65}, {300, "Fn", 300}, {65, "Fn", 65}, {1, "Unknown(255)", 255}};
    for (const auto& [code, name, repaired] : keys) {
        Config config;
        config.ui.overlay_hotkeys = {{"delta", KeyboardButton{code, name}}};
        bring_up_to_date(config);
        EXPECT_EQ(config.ui.overlay_hotkeys[0].button, PttButtonBinding(KeyboardButton{repaired, name}));
    }
    EXPECT_EQ(
        log.text(),
        "INFO [CONFIG] Migrating keyboard binding 'KeyA' from legacy code 30 to virtual-key 65\n"
        "INFO [CONFIG] Keyboard binding 'Fn' (legacy code 300) cannot be migrated; rebind it\n"
        "INFO [CONFIG] Migrating keyboard binding 'Unknown(255)' from legacy code 1 to virtual-key 255\n");
}

TEST(OlderSettings, the_first_level_loses_its_former_categories) {
    Config config;
    config.coaching.levels = {
        {"1", {.categories = {{"fuel", false}, {"tire_temp", true}, {"fuel_management", true}}}},
        {"2", {.categories = {{"fuel", true}}}}};
    bring_up_to_date(config);
    EXPECT_EQ(config.coaching.levels["1"].categories,
              (std::map<std::string, bool>{{"fuel_management", true}}));
    EXPECT_EQ(config.coaching.levels["2"].categories.size(), 1U);
}

TEST(OlderSettings, have_all_levels_and_keep_what_was_chosen) {
    Config config;
    config.coaching.levels = {{"1", {.enabled = false}}, {"3", {.enabled = true}}};
    bring_up_to_date(config);
    std::string all;
    for (const auto& [number, level] : config.coaching.levels) all += number + (level.enabled ? "+ " : "- ");
    EXPECT_EQ(all, "1- 2- 3+ 4- 5- 6- ");
}

TEST(KeyNames, lead_to_their_codes_and_back) {
    int known = 0;
    for (std::uint32_t code = 0; code < 300; ++code) {
        const std::string_view name = key_name_for_code(code);
        if (name == "Unknown") continue;
        ++known;
        EXPECT_EQ(key_code_from_name(name), code);
    }
    EXPECT_EQ(known, 103);
    EXPECT_EQ(key_code_from_name("IntlBackslash"), 0xE2U);
    for (const char* name : {"keya", "A", "Unknown", "Unknown(x)", "Unknown(4294967296)", "Unknown("})
        EXPECT_EQ(key_code_from_name(name), std::nullopt) << name;
}

}
}
