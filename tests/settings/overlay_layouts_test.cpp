/*
 * Checks how overlay positions are kept for each game and for single sessions of a game, on a
 * Config in memory. A switch stores what is shown under the layout being left and then shows the
 * set of the layout being entered. A session without a set of its own falls back to that of its
 * game. The tests move one overlay, switch, and compare the shown place with the stored sets.
 */
#include "settings/overlay_layouts.h"

#include "base/record/json.h"

#include <gtest/gtest.h>

namespace settings {
namespace {

struct Layouts : testing::Test {
    Config config;

    double& place() { return config.ui.overlays.find("delta")->x; }
    // Gives the x of delta for each stored set, as in "acc=300 acc:race=7"; an empty string means
    // that nothing is stored.
    std::string stored() const {
        std::string keys;
        for (const auto& [key, overlays] : config.ui.overlays_per_game)
            keys += fmt::format("{}{}={}", keys.empty() ? "" : " ", key, overlays.find("delta")->x);
        return keys;
    }
};

TEST_F(Layouts, a_session_gets_a_set_of_its_own_once_something_was_moved_there) {
    EXPECT_EQ(active_layout_key(config), "acc");
    EXPECT_FALSE(switch_overlay_layout(config, "acc"));
    EXPECT_EQ(stored(), "");

    EXPECT_TRUE(switch_overlay_layout(config, "acc:race"));
    // The session was entered but nothing moved, so storing it adds no acc:race entry and lookups
    // still end at acc.
    store_active_layout(config);
    EXPECT_EQ(stored(), "acc=300");
    EXPECT_EQ(active_layout_key(config), "acc:race");
    EXPECT_EQ(layout_key_for(config, "acc", "race"), "acc");

    // The move counts before anything is stored: race has its own key at once, while practice
    // still shares the set of the game.
    place() = 7;
    EXPECT_EQ(layout_key_for(config, "acc", "race"), "acc:race");
    EXPECT_EQ(layout_key_for(config, "acc", "practice"), "acc");
    EXPECT_EQ(layout_key_for(config, "acc"), "acc");

    // Leaving race stores its 7; qualifying has no set, so the 300 of the game comes back.
    EXPECT_TRUE(switch_overlay_layout(config, "acc:qualifying"));
    EXPECT_EQ(stored(), "acc=300 acc:race=7");
    EXPECT_EQ(place(), 300);
    EXPECT_EQ(layout_key_for(config, "acc", "race"), "acc:race");
    EXPECT_TRUE(switch_overlay_layout(config, "acc:race"));
    EXPECT_EQ(place(), 7);
}

TEST_F(Layouts, another_game_begins_with_what_is_shown) {
    place() = 7;
    // Without any set for lmu the shown 7 stays, and it is stored for the game, not for its race.
    EXPECT_TRUE(switch_overlay_layout(config, "lmu:race"));
    EXPECT_EQ(stored(), "acc=7 lmu=7");
    EXPECT_EQ(config.ui.active_overlay_layout, "lmu:race");
}

TEST_F(Layouts, only_sets_of_sessions_are_deleted) {
    switch_overlay_layout(config, "acc:race");
    place() = 7;
    store_active_layout(config);
    // The set of a game is refused, and so is a session that is neither stored nor active.
    for (const char* key : {"acc", "lmu:race"}) EXPECT_FALSE(delete_overlay_layout(config, key)) << key;
    EXPECT_TRUE(delete_overlay_layout(config, "acc:race"));
    EXPECT_EQ(stored(), "acc=300");
    EXPECT_EQ(place(), 300);
    EXPECT_EQ(active_layout_key(config), "acc");

    // Now there is no set to fall back on: the active key still goes back to the game, and the
    // shown 7 is kept.
    config.ui.overlays_per_game.clear();
    config.ui.active_overlay_layout = "acc:race:x";
    place() = 7;
    EXPECT_TRUE(delete_overlay_layout(config, "acc:race:x"));
    EXPECT_EQ(active_layout_key(config), "acc");
    EXPECT_EQ(place(), 7);
}

TEST_F(Layouts, the_selected_game_decides_what_a_start_shows) {
    config.ui.active_overlay_layout = "ams2:race";
    place() = 7;
    normalize_active_layout(config);
    EXPECT_EQ(config.ui.active_overlay_layout, "acc");
    EXPECT_EQ(stored(), "acc=7");

    // A session of the selected game stays active, but it has no set, so the 7 stored for acc
    // replaces the shown 8.
    config.ui.active_overlay_layout = "acc:race";
    place() = 8;
    normalize_active_layout(config);
    EXPECT_EQ(config.ui.active_overlay_layout, "acc:race");
    EXPECT_EQ(place(), 7);
}

}
}
