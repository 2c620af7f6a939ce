/*
 * Checks the settings while the program runs: how updates are merged, which values they may not
 * touch, who hears of a change and what happens when the disk refuses it. Changes come as partial
 * JSON through update_config, as a whole record through save_config, or as an edit passed to the
 * store. The store holds the current record, writes the file and calls its listeners. The tests
 * therefore compare the record in memory, the text on disk and the record that a fresh start
 * reads.
 */
#include "base/log.h"
#include "base/record/json.h"
#include "base/threads.h"
#include "settings/exchange.h"
#include "settings/temporary_settings.h"

#include <fmt/ranges.h>
#include <gtest/gtest.h>

namespace settings {
namespace {

using namespace std::chrono_literals;

struct Store : testing::Test, TemporarySettings {
    LogCapture log;
    // Initialised after the bases and the log, so the folder exists and the messages of this first
    // start are captured. A test may replace it with another start to read the file again.
    std::unique_ptr<SettingsStore> settings = start();

    Result<std::vector<std::string>> update(const std::string& json) {
        return update_config(*settings, {json});
    }
    // Looks for a whole line with a line break on both sides, so volume = 0.8 does not match a
    // longer number. The very first line of the file is not found this way.
    [[nodiscard]] bool file_has(std::string_view line) const {
        return file().find("\n" + std::string(line) + "\n") != std::string::npos;
    }
};

TEST_F(Store, a_first_start_writes_the_whole_file) {
    // The volume is a float. Written to TOML as a double, 0.8F shows its rounding, whereas the
    // JSON further down has the short 0.8.
    ASSERT_TRUE(file_has("volume = 0.800000011920929"));
    settings->correct("the always_display_overlays reset",
                      [](Config& config) { config.ui.always_display_overlays = false; });
    for (const char* line : {"active_overlay_layout = \"acc\"", "always_display_overlays = false",
                             "[coaching.levels.6]", "[ui.overlays_per_game.acc.driver_bar]"})
        EXPECT_TRUE(file_has(line)) << line;
    // TOML has no null, so an optional value that is not set is left out of the file. Games and
    // sessions without a stored set do not appear either.
    for (const char* absent : {"main_window_x", "overlays_per_game.lmu", "\"acc:"})
        EXPECT_EQ(file().find(absent), std::string::npos);

    const std::string answer = to_json(get_config(*settings));
    EXPECT_NE(answer.find("\"volume\":0.8,"), std::string::npos);
    EXPECT_NE(answer.find("\"main_window_x\":null"), std::string::npos);
    EXPECT_NE(answer.find("\"overlays_per_game\":{\"acc\":{"), std::string::npos);
}

TEST_F(Store, an_update_changes_what_it_names_and_nobody_else_owns) {
    // The selected game, the active layout and the place of delta belong to other commands. They
    // are ignored without failing the update, and their neighbours, such as the opacity, are taken
    // over.
    const auto changed = update(
        R"({"audio":{"volume":0.5},"telemetry":{"selected_game":"f1"},"haptic":{"enabled":true,"outputs":[]},
        "ui":{"overlays":{"delta":{"x":999,"opacity":80}},"active_overlay_layout":"f1","units":"imperial"},"unknown":[1]})");
    ASSERT_TRUE(changed) << changed.error().text;
    // These are the top-level names that were sent, in sorted order, even where a part was ignored
    // or the name is unknown.
    EXPECT_EQ(*changed, (std::vector<std::string>{"audio", "haptic", "telemetry", "ui", "unknown"}));
    EXPECT_TRUE(log.has("[CONFIG] Stripped 1 overlay x/y values"));
    EXPECT_TRUE(log.has("[CONFIG] Updated sections via merge: audio, haptic, telemetry, ui, unknown\n"));
    // The first round looks at the record in memory. The step of the loop then starts anew, so the
    // second round looks at what reached the file.
    for (int round = 0; round < 2; ++round, settings = start()) {
        const Config config = get_config(*settings);
        EXPECT_EQ(config.audio.volume, 0.5F);
        EXPECT_EQ(config.telemetry.selected_game, "acc");
        EXPECT_TRUE(config.haptic.enabled);
        EXPECT_EQ(config.ui.units, DisplayUnits::imperial);
        EXPECT_EQ(config.ui.overlays.find("delta")->x, 300);
        EXPECT_EQ(config.ui.overlays.find("delta")->opacity, 80);
        // The opacity also has to reach the stored set of the active game, or the next switch
        // would bring the old one back.
        EXPECT_EQ(config.ui.overlays_per_game.at("acc").find("delta")->opacity, 80);
    }
    EXPECT_EQ(update("{}"), std::vector<std::string>());
}

TEST_F(Store, a_wrong_update_changes_nothing) {
    const std::string before = file();
    // The first case also carries a valid volume, which must not be applied when another section
    // fails. In the third the old name setup_advisor meets the setup_engineer already in the
    // merged record, so the field is there twice.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"database":{"telemetry_retention_days":-1},"audio":{"volume":0}})",
         "invalid value: integer `-1`, expected u32"},
        {R"({"livery":null})", "invalid type: null, expected struct LiveryConfig"},
        {R"({"setup_advisor":{}})", "duplicate field `setup_engineer`"},
        {R"({"ui":{"units":"us"}})", "unknown variant `us`, expected `metric` or `imperial`"},
        {"5", "invalid type: integer `5`, expected struct Config"}};
    for (const auto& [json, text] : cases)
        EXPECT_EQ(update(json).error().text, std::string("Failed to deserialize merged config: ") + text);
    EXPECT_EQ(file(), before);
    EXPECT_EQ(settings->get()->audio.volume, 0.8F);
}

TEST_F(Store, a_whole_record_leaves_what_other_commands_own) {
    // This copy is out of date as soon as the coach is enabled in the next line. Saving it must
    // not switch the coach off again.
    Config sent = get_config(*settings);
    ASSERT_TRUE(settings->change([](Config& config) { config.ai_coach.enabled = true; }));
    sent.telemetry.selected_game = "f1";
    sent.ui.overlays_per_game.clear();
    sent.ui.overlays.find("delta")->x = sent.ui.overlays.find("fuel")->x = 999;
    sent.ai_coach.model_path.clear();
    sent.ui.theme = "light";
    ASSERT_TRUE(save_config(*settings, sent));
    const auto now = settings->get();
    EXPECT_EQ(now->ui.theme, "light");
    EXPECT_EQ(now->telemetry.selected_game, "acc");
    EXPECT_EQ(now->ui.overlays_per_game.size(), 1U);
    // The place of delta is held back and the one of fuel is accepted, so the guard covers some
    // overlays and not all of them.
    EXPECT_EQ(now->ui.overlays.find("delta")->x, 300);
    EXPECT_EQ(now->ui.overlays.find("fuel")->x, 999);
    EXPECT_TRUE(now->ai_coach.enabled);
}

TEST_F(Store, listeners_hear_what_differs) {
    std::vector<std::string> heard;
    // Writes down each call: the sections that differ, an exclamation mark if ui is among them,
    // and whether the file was written. The subscription lasts as long as the handle.
    auto handle = settings->subscribe([&](const SettingsChange& change) {
        heard.push_back(fmt::format("{}{}{}", fmt::join(change.sections, " "), change.has("ui") ? "!" : "",
                                    change.saved ? "" : " unsaved"));
    });
    std::string told;
    const auto pages = tell_pages(
        *settings, [&](std::string_view event, const std::string& json) { told.append(event).append(json); });
    // Coaching is sent but already enabled, so it is not reported. The second update repeats the
    // volume and causes no call at all.
    ASSERT_TRUE(update(R"({"audio":{"volume":0.5},"coaching":{"enabled":true},"ui":{"theme":"light"}})"));
    ASSERT_TRUE(update(R"({"audio":{"volume":0.5}})"));
    EXPECT_EQ(told, R"(settings-changed["ui","audio"])");
    told.clear();
    // The coaching section has an event of its own, which carries the section itself and not just
    // its name.
    ASSERT_TRUE(update(R"({"coaching":{"enabled":false}})"));
    EXPECT_TRUE(told.starts_with(R"(coaching-config-changed{"enabled":false,"intensity":)")) << told;
    // With a file where the folder was, nothing can be saved. Listeners are still told, because
    // the new volume holds in memory, and they learn that it is unsaved.
    std::filesystem::remove_all(folder);
    std::ofstream(folder) << "a file in its place";
    EXPECT_FALSE(update(R"({"audio":{"volume":0.6}})"));
    EXPECT_TRUE(log.has("[CONFIG] Settings not saved: "));
    // The subscription ends here, so the change to 0.7 is missing from the list below.
    handle.reset();
    EXPECT_FALSE(update(R"({"audio":{"volume":0.7}})"));
    EXPECT_EQ(heard, (std::vector<std::string>{"ui audio!", "coaching", "audio unsaved"}));
}

TEST_F(Store, what_a_full_disk_refused_is_written_at_the_end) {
    std::filesystem::create_directories(path + ".tmp/full");  // so that nothing can be written there
    ASSERT_FALSE(update(R"({"audio":{"volume":0.5}})"));
    std::filesystem::remove_all(path + ".tmp");
    // The refused volume was kept in memory. This writes it once the way is free, without needing
    // another change.
    settings->save_again();
    EXPECT_EQ(start()->get()->audio.volume, 0.5F);
}

TEST_F(Store, a_pit_window_has_to_open_before_it_closes) {
    const auto set = [&](const char* opens, const char* closes) {
        // Doubled braces are how fmt writes a single one; only the two plain pairs are filled in.
        return update(fmt::format(R"({{"ui":{{"overlay_server":{{"session_rules":
            {{"pit_window_open_seconds":{},"pit_window_close_seconds":{}}}}}}}}})",
                                  opens, closes));
    };
    // Equal times are refused too, as such a window would never be open.
    for (const auto& [opens, closes] : {std::pair("600", "600"), {"900", "600"}})
        EXPECT_EQ(set(opens, closes).error().text, "race_control.pit_window.order");
    // A null leaves that side open, so there is no order to check.
    for (const auto& [opens, closes] : {std::pair("600", "null"), {"null", "600"}, {"600", "900"}})
        EXPECT_TRUE(set(opens, closes));
    // A direct change skips the rule, so the record now opens at 600 and closes at 300. An update
    // of something else has to succeed all the same, or such a file would block all settings.
    ASSERT_TRUE(settings->change([](Config& config) {
        config.ui.overlay_server.session_rules.pit_window_close_seconds = 300;  // by an older version
    }));
    EXPECT_TRUE(update(R"({"ui":{"theme":"light"}})"));
}

TEST_F(Store, two_writers_lose_nothing_and_readers_see_whole_records) {
    // The number is odd on purpose: the last round has i = 30 and sets 0.25, and 31 flips of a
    // flag that begins as true end at false.
    constexpr int changes = 31;
    {
        // Volume and device are always changed in one edit, so a record in which only one of them
        // fits would be a half-written one. Each get() is compared with itself and not with the
        // next. Both threads sit in a block of their own, so they are gone before the final values
        // are checked.
        const auto reader = start_thread("reader", [&](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                const auto config = settings->get();
                ASSERT_EQ(config->audio.volume == 0.25F, config->audio.output_device == "quarter");
            }
        });
        // Ignores the stop request, so all its changes are made even if the other writer finishes
        // first.
        const auto volume = start_thread("volume", [&](const std::stop_token&) {
            for (int i = 0; i < changes; ++i)
                ASSERT_TRUE(settings->change([&](Config& config) {
                    config.audio.volume = i % 2 == 0 ? 0.25F : 1;
                    config.audio.output_device = i % 2 == 0 ? "quarter" : "full";
                }));
        });
        for (int i = 0; i < changes; ++i)
            ASSERT_TRUE(settings->change(
                [](Config& config) { config.coaching.explain_the_why = !config.coaching.explain_the_why; }));
    }
    EXPECT_EQ(settings->get()->audio.volume, 0.25F);
    EXPECT_FALSE(settings->get()->coaching.explain_the_why);
    // Writing must keep the order of the changes; otherwise the file could end with an older
    // record than the memory.
    EXPECT_TRUE(same_record(*start()->get(), *settings->get()));
}

}
}
