/*
 * Checks what a start makes of the settings file it finds: an older one, one with wrong values,
 * one that cannot be used at all, and one whose secrets belong in the keyring. A test writes a
 * text, calls start() and then looks at the config, the rewritten file, the backups beside it and
 * the log. Many tests start twice, because the second start reads what the first one wrote and so
 * proves that a repair lasts. The later tests also make the secret store unreachable or the path
 * unwritable, to see what is kept in memory and on disk.
 */
#include "base/log.h"
#include "base/record/json.h"
#include "base/record/toml.h"
#include "settings/bundled_webview.h"
#include "settings/temporary_settings.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace settings {
namespace {

namespace fs = std::filesystem;

// What the program asks of every file, and names that older versions used.
constexpr std::string_view old_file = R"(
setup_advisor = { auto_apply_enabled = false }
[telemetry]
[database]
wal_enabled = true
[ui]
theme = "dark"
[ui.overlays]
telemetry_hud = { enabled = true, opacity = 90, x = 120, y = 40, scale = 1 }
coaching = { enabled = true, opacity = 90, x = 120, y = 40, scale = 1 }
delta = { enabled = true, opacity = 90, x = 120, y = 40, scale = 1 }
compact = { enabled = true, opacity = 90, x = 120, y = 40, scale = 1 }
tires = { enabled = true, opacity = 90, x = 120, y = 40, scale = 1 }
standings = { enabled = true, opacity = 90, x = 120, y = 40, scale = 1 }
[coaching]
enabled = true
intensity = "medium"
[audio]
voice_pack = "M13"
)";

struct SettingsFile : testing::Test, TemporarySettings {
    LogCapture log;
    // Files that a start has set aside lie in the same folder and carry .backup. in their names.
    // They come in the order of the directory, so tests with more than one would have to sort
    // them.
    std::vector<std::string> backups() const {
        std::vector<std::string> found;
        for (const auto& entry : fs::directory_iterator(folder))
            if (entry.path().string().find(".backup.") != std::string::npos)
                found.push_back(entry.path().string());
        return found;
    }
};

TEST_F(SettingsFile, of_an_older_version_is_read_and_written_anew) {
    write_file(old_file);
    const auto config = start()->get();
    EXPECT_FALSE(config->setup_engineer.auto_apply_enabled);
    EXPECT_TRUE(config->setup_engineer.pit_strategy_enabled);
    EXPECT_EQ(config->ui.overlays.find("session_coach")->x, 120);
    // The old file has no timing_tower. An overlay missing from a file that lists others gets x =
    // 100, not the 20 it has in a new Config.
    EXPECT_EQ(config->ui.overlays.find("timing_tower")->x, 100);
    // The file names no levels, and reading alone would leave that map empty; the start fills in
    // all six.
    EXPECT_EQ(config->coaching.levels.size(), 6U);
    for (const char* old : {"setup_advisor", "telemetry_hud", "compact"})
        EXPECT_EQ(file().find(old), std::string::npos) << old;
    EXPECT_NE(file().find("[ui.overlays.pit_weather]"), std::string::npos);
    // The second start reads the rewritten file. Equal records show that the conversion loses
    // nothing and does not change its own result again.
    EXPECT_TRUE(same_record(*start()->get(), *config));
}

TEST_F(SettingsFile, of_an_older_version_gets_todays_bindings_and_models) {
    write_file(std::string(old_file) + R"([ai_coach]
enabled = false
model_size = "1B"
model_path = "models/old/x.gguf"
ptt_button = { Keyboard = { key_code = 67, key_name = "F9" } }
)");
    const AICoachConfig coach = start()->get()->ai_coach;
    // The single button of old files becomes a push_to_talk binding. The key name is kept, but the
    // code 67 is replaced by 120.
    EXPECT_EQ(coach.action_bindings,
              (std::vector<ActionBinding>{{ButtonAction::push_to_talk, KeyboardButton{120, "F9"}}}));
    // The stored path is given up, and the result is a path for the 1B model that model_size
    // names.
    EXPECT_EQ(coach.model_path, "models/llama-3.2/llama-3.2-1b-instruct-Q4_K_M.gguf");
}

TEST_F(SettingsFile, with_a_mistyped_value_loses_nothing_else) {
    ASSERT_TRUE(start()->change([](Config& config) {
        config.audio.volume = 0.25F;
        config.ui.units = DisplayUnits::imperial;
        config.ui.overlays.find("delta")->y = 130;
        config.coaching.levels["2"].enabled = true;
        config.ui.overlays_per_game["raceroom:race"] = config.ui.overlays;
    }));
    std::string text = file();
    // Each insertion leaves valid TOML with a wrong value, since the old value ends up in a
    // comment: x = 5 would become x = false #5. The units become an unknown name, and the
    // intensity of level 3 becomes the number 1. The search for x starts behind overlays_per_game,
    // so the overlays on display stay intact.
    text.insert(text.find("x = ", text.find("overlays_per_game")) + 4, "false #");
    text.insert(text.find("imperial"), "very ");
    text.insert(text.find("balanced", text.find("[coaching.levels.3]")) - 1, "1 #");
    write_file(text);
    // The first start meets the damaged file and the second one the repaired file. Only the first
    // may set a copy aside, which is why one backup is expected after both.
    for (int starts = 0; starts < 2; ++starts) {
        const auto config = start()->get();
        EXPECT_EQ(config->audio.volume, 0.25F);
        // The unreadable units fall back to their default, while the values around them survive.
        EXPECT_EQ(config->ui.units, DisplayUnits::metric);
        EXPECT_EQ(config->ui.overlays.find("delta")->y, 130);
        EXPECT_TRUE(config->coaching.levels.at("2").enabled);
        EXPECT_EQ(config->ui.overlays_per_game.at("raceroom:race").find("delta")->y, 130);
    }
    ASSERT_EQ(backups().size(), 1U);
    EXPECT_EQ(content(backups().front()), text);
}

TEST_F(SettingsFile, of_an_older_version_with_a_mistyped_value_loses_nothing_else) {
    // The old text ends inside [audio], so the added line is audio.volume. Dropping it must not
    // keep the old names from being translated.
    write_file(std::string(old_file) + "volume = \"loud\"\n");
    const auto config = start()->get();
    EXPECT_FALSE(config->setup_engineer.auto_apply_enabled);
    EXPECT_EQ(config->ui.overlays.find("session_coach")->x, 120);
}

TEST_F(SettingsFile, that_cannot_be_used_is_set_aside) {
    std::string without_theme(old_file);
    // Fourteen characters are exactly theme = "dark", so an empty line remains and only the
    // required field is missing.
    without_theme.erase(without_theme.find("theme"), 14);
    // Each text comes with a part of the message it must cause. The last one is filled up with
    // line breaks to 1,048,577 bytes, one more than allowed; its content would otherwise be read
    // without complaint.
    const std::pair<std::string, const char*> files[] = {
        {without_theme, "Failed to parse config file: missing field `theme` in `ui` - keeping the rest"},
        {"", "missing field `telemetry`"},
        {"[ui]\npin = 47 11", "Failed to parse config file: TOML syntax error at line 2"},
        {"theme = \"\xFF\"", "Failed to parse config file: TOML syntax error at line 1"},
        {std::string(old_file) + std::string(1'048'577 - old_file.size(), '\n'),
         "Config file exceeds 1048576 bytes - starting on defaults"}};
    for (const auto& [text, reason] : files) {
        write_file(text);
        EXPECT_EQ(start()->get()->ui.theme, "dark");
        EXPECT_TRUE(log.has(reason)) << log.text();
        ASSERT_EQ(backups().size(), 1U) << reason;
        // Compared inside EXPECT_TRUE, so that a failure does not print a megabyte of line breaks.
        EXPECT_TRUE(content(backups().front()) == text);
        // The next round expects exactly one backup again, so this one has to go.
        fs::remove(backups().front());
    }
    // With exactly 1,048,576 bytes the file is still read: delta has the 120 of the text.
    write_file(std::string(old_file) + std::string(1'048'576 - old_file.size(), '\n'));
    EXPECT_EQ(start()->get()->ui.overlays.find("delta")->x, 120);

    // A folder in place of the file can be opened but not read. This has to end in defaults and a
    // message, not in a failed start.
    fs::remove(path);
    fs::create_directory(path);
    EXPECT_EQ(start()->get()->ui.theme, "dark");
    EXPECT_TRUE(log.has("Failed to read config file: Is a directory - starting on defaults"));
}

TEST_F(SettingsFile, with_any_typo_is_read_or_refused) {
    // A key of 100,001 parts. A parser that recursed once for each part could run out of stack, so
    // such keys have to be refused as a table name, as a key and inside an inline table.
    std::string deep = "a";
    for (int i = 0; i < 100'000; ++i) deep += ".a";
    for (const std::string& text : {std::string("[.audio]"), std::string("[äudio]"), std::string("[[[audio]"),
                                    deep + " = 1", "[" + deep + "]", "b = {" + deep + " = 1}"})
        EXPECT_FALSE(from_toml<Config>(text)) << text.substr(0, 20);
    // The same dots are harmless in a comment or a string and must not count as depth. The quote
    // in front makes the writer escape the value as well.
    Config with_dots;
    with_dots.audio.voice_pack = '"' + deep;
    EXPECT_TRUE(from_toml<Config>("# " + deep + "\n" + to_toml(with_dots).value()));

    const std::string whole = to_toml(Config()).value();
    // The fixed seed makes each run try the same 5000 texts, so a failure can be repeated. Each
    // differs from a valid file in at most one byte, which may take any of the 256 values. Reading
    // may succeed or fail, but a failure has to say why.
    std::mt19937 random(1);
    for (int i = 0; i < 5000; ++i) {
        std::string text = whole;
        text[random() % text.size()] = static_cast<char>(random());
        if (const auto read = from_toml<Config>(text); !read) {
            EXPECT_FALSE(read.error().text.empty());
        }
    }
}

TEST_F(SettingsFile, loses_numbers_that_are_none_and_ports_of_the_system) {
    // TOML itself allows nan and inf, so these values pass the parser and have to be caught
    // afterwards. The first line still belongs to [audio], the last table of the old text.
    write_file(std::string(old_file) + "volume = nan\n[haptic]\nglobal_intensity = inf\n"
               "[[haptic.outputs]]\nid = \"\"\noutput_type = \"\"\nlabel = \"\"\ndevice_name = \"\"\n"
               "effect_overrides = { abs_pulse = nan, collision = 1 }\n");
    // No start has run yet, so this is still the text written above. The replaced 11 characters
    // are the table's heading, which is put back with three ports below it.
    std::string text = file();
    text.replace(text.find("[telemetry]"), 11,
                 "[telemetry]\nf1_udp_port = 1023\nforza_udp_port = 1024\nacc_broadcasting_port = 80");
    write_file(text);
    const auto config = start()->get();
    EXPECT_EQ(config->audio.volume, 0.8F);
    EXPECT_EQ(config->haptic.global_intensity, 0.7F);
    // An entry of a map has no default to return to, so the nan is removed and its neighbour
    // stays.
    EXPECT_EQ(config->haptic.outputs.at(0).effect_overrides,
              (std::map<std::string, float>{{"collision", 1.0F}}));
    EXPECT_TRUE(log.has("[CONFIG] volume is no finite number; using its default"));
    // 1023 lies just below the range and gives way to the default, and 1024 is the first port
    // accepted. The broadcasting port is not held to this range and keeps its 80.
    EXPECT_EQ(config->telemetry.f1_udp_port, 20777);
    EXPECT_EQ(config->telemetry.forza_udp_port, 1024);
    EXPECT_EQ(config->telemetry.acc_broadcasting_port, 80);
    EXPECT_TRUE(
        log.has("[CONFIG] f1_udp_port = 1023 is outside the valid range (1024-65535); using default 20777"));
}

TEST_F(SettingsFile, another_one_chooses_the_web_view) {
    const std::string none = folder + "/none", alone = folder + "/alone";
    write_file(std::string(old_file) + "[system]\nuse_bundled_webview2 = true\n");
    std::ofstream(alone) << "[system]\nuse_bundled_webview2 = true\n";
    // A null pointer stands for no setting from outside, which is not the same as an empty one.
    const auto chosen = [&](const char* said, const std::vector<std::filesystem::path>& files) {
        return bundled_webview2_enabled(said ? std::optional<std::string>(said) : std::nullopt, files);
    };
    // A text from outside decides alone, whatever its case. Without one the first file that exists
    // decides: none is skipped because it is missing, and path says yes.
    EXPECT_TRUE(chosen("TRUE", {}) && chosen("1", {}) && chosen(nullptr, {none, path, alone}));
    // An empty text is an answer too, and it means no. In the third call alone comes first; it
    // says yes but lacks required sections such as [telemetry], so it counts as no, and path is
    // not asked any more.
    EXPECT_FALSE(chosen("yes", {path}) || chosen("", {path}) || chosen(nullptr, {alone, path})
                 || chosen(nullptr, {}));
}

TEST_F(SettingsFile, gives_its_secrets_to_the_store_and_gets_them_back) {
    write_file(std::string(old_file) + "[ui.overlay_server]\nrace_control_pin = \"90417735\"\n");
    EXPECT_EQ(start()->get()->ui.overlay_server.race_control_pin, "90417735");
    // The first start has moved the pin into the store and left an empty string in the file. The
    // next start can only have it from the store.
    EXPECT_NE(file().find("race_control_pin = \"\""), std::string::npos);
    EXPECT_EQ(start()->get()->ui.overlay_server.race_control_pin, "90417735");

    std::string unquoted = file();
    // A pin without quotes is an integer and so has the wrong type. The value is dropped from the
    // file, and the store supplies the pin again.
    unquoted.replace(unquoted.find("race_control_pin = \"\""), 21, "race_control_pin = 90417735");
    write_file(unquoted);
    EXPECT_EQ(start()->get()->ui.overlay_server.race_control_pin, "90417735");
    EXPECT_EQ(backups().size(), 1U);
    EXPECT_TRUE(log.has("invalid type: integer, expected a string"));
    // Messages about wrong types elsewhere quote the number. For a secret they must not, or the
    // pin would end up in the log.
    EXPECT_FALSE(log.has("90417735"));
}

TEST_F(SettingsFile, a_password_comes_from_the_file_the_store_or_nowhere) {
    const std::string in_store = "own";
    // A password in the file wins over the store, and an empty one leaves the choice to the store.
    // With an empty store the two last kinds differ: an empty string was chosen and stays empty,
    // while a missing line gives the built-in default.
    const std::tuple<const char*, bool, const char*> cases[] = {
        // in the file, whether the store has one, what it is then
        {"acc_broadcasting_password = \"qjz\"", true, "qjz"},
        {"acc_broadcasting_password = \"\"", true, "own"},
        {"acc_broadcasting_password = \"\"", false, ""},
        {"", true, "own"},
        {"", false, "qjz"}};
    for (const auto& [line, stored, expected] : cases) {
        std::string text(old_file);
        // Placed in front of [database], the line becomes the last one of [telemetry].
        text.insert(text.find("[database]"), std::string(line) + "\n");
        write_file(text);
        // Earlier rounds may have put their password into the store, so it is emptied before each
        // case.
        secrets.entries.clear();
        if (stored) secrets.entries["acc_broadcasting_password"] = in_store;
        EXPECT_EQ(start()->get()->telemetry.acc_broadcasting_password, expected) << line << stored;
        // The first start may have moved the password and rewritten the file; the second has to
        // come to the same result from what is left.
        EXPECT_EQ(start()->get()->telemetry.acc_broadcasting_password, expected)
            << "the second time " << line << stored;
    }
}

TEST_F(SettingsFile, a_locked_keyring_loses_nothing) {
    secrets.entries = {{"race_control_pin", "4711"}, {"room_token", "t"}};
    write_file(old_file);
    secrets.reachable = false;
    const auto settings = start();
    EXPECT_EQ(settings->get()->ui.overlay_server.race_control_pin, "");
    // The flag stays false, so a later start asks the keyring again.
    EXPECT_FALSE(settings->get()->system.keyring_migration_done);
    EXPECT_TRUE(log.has("CVX-3288: keyring probe inconclusive"));
    // The file keeps even its old names: while the keyring cannot be asked, the start writes
    // nothing.
    EXPECT_EQ(file(), old_file);

    secrets.reachable = true;
    // The pin in memory is empty only because it could not be read. Saving another value must not
    // take this for a deletion, so the next start still finds the entry.
    ASSERT_TRUE(settings->change([](Config& config) { config.audio.volume = 0.5F; }));
    const auto next = start();
    EXPECT_EQ(next->get()->ui.overlay_server.race_control_pin, "4711");
    EXPECT_TRUE(log.has("recovered race_control_room_token"));
    EXPECT_TRUE(next->get()->system.keyring_migration_done);

    // This time the pin had been read, so clearing it is meant and removes the entry.
    ASSERT_TRUE(next->change([](Config& config) { config.ui.overlay_server.race_control_pin.clear(); }));
    EXPECT_FALSE(secrets.entries.contains("race_control_pin"));
    // The entry vanishes behind the back of the settings, which still hold the token. A save that
    // leaves the token unchanged must not put it back.
    secrets.entries.erase("room_token");  // its room was ended
    secrets.writes = 0;
    ASSERT_TRUE(next->change([](Config& config) { config.audio.volume = 0.6F; }));
    EXPECT_EQ(secrets.writes, 0) << "a slider does not talk to the keyring";
    EXPECT_FALSE(secrets.entries.contains("room_token"));
}

TEST_F(SettingsFile, a_save_that_fails_leaves_the_old_file) {
    const auto settings = start();
    const std::string before = file();
    const auto set_pin = [](Config& config) { config.ui.overlay_server.race_control_pin = "1"; };
    secrets.reachable = false;
    // A secret that the store refuses ends the save before the file is replaced.
    EXPECT_EQ(settings->change(set_pin).error().text, "Failed to store secrets: locked");
    EXPECT_EQ(file(), before);
    secrets.reachable = true;

    // Returns the message of a change that has to fail; after a successful one there would be no
    // error to ask for.
    const auto refused = [&](auto edit) { return settings->change(edit).error().text; };
    // TOML integers are signed 64-bit numbers, so the largest unsigned value does not fit.
    EXPECT_EQ(refused([](Config& config) { config.lan_servers.refresh_interval = UINT64_MAX; }),
              "Failed to serialize config: `refresh_interval` is larger than TOML can hold");
    EXPECT_EQ(refused([](Config& config) { config.ui.theme = std::string(1'048'576, 'x'); }),
              "Failed to serialize config: larger than 1048576 bytes");
    // An edit that cannot be written as TOML is undone in memory too, so the interval is back at
    // 300.
    EXPECT_EQ(settings->get()->lan_servers.refresh_interval, 300U);

    fs::remove(path);
    fs::create_directory(path);
    // Here the text was fine and only the disk refused it. Such an edit stays in memory, unlike
    // the ones refused above.
    EXPECT_EQ(refused([](Config& config) { config.audio.volume = 0.5F; }),
              "Failed to atomically replace config file: Is a directory");
    EXPECT_EQ(settings->get()->audio.volume, 0.5F) << "it holds until the program ends";
    // This variant takes the edit back if the file cannot be written: 0.1 is gone, and the unsaved
    // 0.5 from before remains.
    EXPECT_FALSE(settings->change_if_saved([](Config& config) { config.audio.volume = 0.1F; }));
    EXPECT_EQ(settings->get()->audio.volume, 0.5F);
    // The new text goes to a file beside the old one first; a failed replacement must not leave it
    // behind.
    EXPECT_FALSE(fs::exists(path + ".tmp"));
}

}
}
