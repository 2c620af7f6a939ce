#include "overlays/layouts.h"

#include "settings/overlay_layouts.h"
#include "settings/temporary_settings.h"
#include "shell/shell.h"

#include <gtest/gtest.h>

namespace overlays {
namespace {

struct LayoutsTest : testing::Test, settings::TemporarySettings {
    std::unique_ptr<settings::SettingsStore> store = start();
    shell::Shell shell;
    BlockingPool pool{1};
    WindowManager windows{shell, *store, pool, names::Edition::coaching};
    Layouts layouts{*store, windows, names::Edition::coaching};

    void arrange(bool on) {
        ASSERT_TRUE(store->change([&](settings::Config& config) { config.ui.always_display_overlays = on; }));
    }
    // As the loop asks, once a second
    std::string shown_in(const std::string& session) {
        layouts.note_live_session(session);
        layouts.show_live_layout();
        return settings::active_layout_key(*store->get());
    }
};

TEST_F(LayoutsTest, a_choice_stays_until_another_session_begins) {
    arrange(false);
    EXPECT_EQ(shown_in("practice"), "acc");
    ASSERT_TRUE(layouts.choose("acc", "race"));
    EXPECT_EQ(shown_in("practice"), "acc:race") << "he prepares his race";
    ASSERT_TRUE(layouts.set_opacity("fuel", 50));
    arrange(true);
    arrange(false);
    EXPECT_EQ(shown_in("practice"), "acc:race") << "and is not done when he has moved one";
    EXPECT_EQ(shown_in("qualifying"), "acc");
    EXPECT_EQ(shown_in("race"), "acc:race");
    EXPECT_EQ(layouts.editor_state().live_layout, std::nullopt);

    ASSERT_TRUE(layouts.choose("acc", {}));
    EXPECT_EQ(shown_in("race"), "acc");
    EXPECT_EQ(layouts.editor_state().live_layout, "acc:race") << "the page offers the way back";
    windows.emit_layout_ready(false);  // the game is connected anew
    EXPECT_EQ(shown_in("race"), "acc:race");
}

TEST_F(LayoutsTest, a_session_that_begins_while_he_arranges_another_layout_is_shown_afterwards) {
    arrange(false);
    ASSERT_TRUE(layouts.choose("acc", "race"));
    arrange(true);
    EXPECT_EQ(shown_in("qualifying"), "acc:race");
    arrange(false);
    EXPECT_EQ(shown_in("qualifying"), "acc");
}

TEST_F(LayoutsTest, one_that_is_switched_on_is_seen_although_the_key_hid_them_all) {
    windows.hide_by_hotkey(true);
    ASSERT_TRUE(layouts.set_enabled("fuel", false));
    EXPECT_TRUE(windows.hidden_by_hotkey());
    ASSERT_TRUE(layouts.set_enabled("fuel", true));
    EXPECT_FALSE(windows.hidden_by_hotkey());
}

}
}
