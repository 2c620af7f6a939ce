/*
 * Checks where overlay windows stand, how large they are and when they show. A test switches
 * overlays on in an in-memory configuration, describes the monitors, and reads back what
 * wanted_windows makes of the two. Calls that move an overlay, drop_overlay and give_free_place,
 * have their effect read back through wanted_windows as well. Configuration and monitors belong to
 * the fixture and start afresh for each test, but within a test they carry over from one step to
 * the next.
 */
#include "overlays/placement.h"

#include "overlays/page_watch.h"
#include "settings/settings.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

namespace overlays {
namespace {

using names::Edition;
using shell::Point;
using shell::Size;

struct Placement : testing::Test {
    settings::Config config;
    std::vector<MonitorInfo> monitors = known_monitors({{.size = {1920, 1080}}});

    Placement() { config.telemetry.selected_game = "acc"; }
    // The key has to exist, since the pointer is used unchecked. Assigning a whole OverlayConfig
    // to the returned reference also overwrites the switch set here, which is why such tests
    // repeat .enabled = true.
    settings::OverlayConfig& on(std::string_view key) {
        config.ui.overlays.find(key)->enabled = true;
        return *config.ui.overlays.find(key);
    }
    // Meant for a single open overlay: at(0) throws when none is open, and of several it gives
    // just the first.
    WantedWindow only(Showing showing = {}, Edition edition = Edition::coaching) {
        return wanted_windows(config, edition, monitors, showing).at(0);
    }
    std::string open(Edition edition = Edition::coaching) {
        std::string labels;
        for (const Overlay* overlay : open_overlays(config, edition)) labels += overlay->label() + " ";
        return labels;
    }
};

TEST_F(Placement, every_overlay_has_its_settings_and_is_found_by_its_window) {
    for (const Overlay& overlay : catalogue()) {
        EXPECT_TRUE(config.ui.overlays.find(overlay.key)) << overlay.key;
        // Compares addresses, so the lookup has to return the catalogue's own entry and not an
        // equal copy.
        EXPECT_EQ(overlay_in_window(overlay.label()), &overlay) << overlay.key;
    }
    EXPECT_EQ(std::ranges::count(catalogue(), Edition::broadcast, &Overlay::edition), 15);
    EXPECT_FALSE(overlay_in_window("main"));
}

TEST_F(Placement, edition_and_game_decide_which_open) {
    for (const char* key : {"delta", "pit_weather", "standings", "track_map"}) on(key);
    EXPECT_EQ(open(), "overlay-delta overlay-pit-weather overlay-standings ");
    EXPECT_EQ(open(Edition::broadcast), "overlay-track_map ");
    config.telemetry.selected_game = "ac_evo";
    EXPECT_EQ(open(), "overlay-delta ");
}

TEST_F(Placement, one_that_was_never_placed_stands_in_the_middle) {
    on("pit_weather");
    // (1920 - 660) / 2 = 630 and (1080 - 44) / 2 = 518, which centres a window of 660 by 44.
    EXPECT_EQ(only().position, (Point{630, 518}));
    // Of the primary screen, which has others on both sides
    monitors = known_monitors({{.position = {1920, 0}, .size = {1920, 1080}},
                               {.size = {1920, 1080}},
                               {.position = {3840, 0}, .size = {1920, 1080}}});
    // The first monitor in the list counts here, not the one at the origin.
    EXPECT_EQ(only().position, (Point{1920 + 630, 518}));
}

TEST_F(Placement, it_comes_back_from_a_monitor_that_went) {
    on("fuel") = {.enabled = true, .x = 3000, .y = 20, .monitor = "fp:gone"};
    // The overlay is 200 wide, so x is pulled in to 1920 - 200 = 1720, while y = 20 still fits and
    // stays.
    EXPECT_EQ(only().position, (Point{1720, 20}));
}

TEST_F(Placement, on_a_new_screen_they_stand_as_on_the_old_one) {
    const settings::KnownScreens known{{"fp:old", {"old", 0, 0, 1920, 1080}}};
    on("fuel") = {.enabled = true, .x = 1720, .y = 730, .monitor = "fp:old"};  // in the corner
    for (const Size screen : {Size{3840, 2160}, Size{2560, 1440}, Size{1280, 800}}) {
        monitors = known_monitors({{.name = "new", .size = screen}}, known);
        // The size stays 200 by 350 and the corner is kept: 1720, 730 becomes 3640, 1810 on the
        // screen of 3840 by 2160.
        EXPECT_EQ(only().position, (Point{screen.width - 200, screen.height - 350}));
    }
}

TEST_F(Placement, a_built_in_place_is_on_the_first_screen) {
    on("delta");
    const Point alone = only().position;
    monitors = known_monitors({{.position = {1920, 0}, .size = {1920, 1080}}, {.size = {1920, 1080}}});
    EXPECT_EQ(only().position, (Point{1920 + alone.x, alone.y}));
}

TEST_F(Placement, those_of_a_screen_that_went_do_not_lie_in_a_pile) {
    on("fuel") = {.enabled = true, .x = 3000, .y = 20, .monitor = "fp:gone"};
    on("tires") = {.enabled = true, .x = 3300, .y = 20, .monitor = "fp:gone"};
    const auto wanted = wanted_windows(config, Edition::coaching, monitors, {});
    ASSERT_EQ(wanted.size(), 2);
    // Sorted by x because the order of the windows is not what is tested. Pulled in one by one,
    // both would end at x = 1720, and then the check below fails.
    const auto [left, right] = std::minmax(wanted[0], wanted[1], [](const auto& one, const auto& other) {
        return one.position.x < other.position.x;
    });
    EXPECT_LE(left.position.x + left.size.width, right.position.x);
}

TEST_F(Placement, a_window_is_neither_tiny_nor_larger_than_its_monitor) {
    // At scale 1 the overlay is 200 by 350. A factor of 0 ends at the lower bound of 40 by 20, and
    // 50 would give 10000 by 17500, so both sides are cut to the monitor.
    for (const auto& [scale, size] : {std::pair(0.0, Size{40, 20}), {2, {400, 700}}, {50, {1920, 1080}}}) {
        on("fuel").scale = scale;
        EXPECT_EQ(only().size, size) << scale;
    }
}

TEST_F(Placement, they_show_with_the_game_or_while_they_are_arranged) {
    on("fuel");
    config.ui.always_display_overlays = true;
    // Shown without a game, the overlay takes the mouse, so that it can be moved.
    EXPECT_TRUE(only().visible && !only().clicks_go_through);
    config.ui.always_display_overlays = false;
    EXPECT_FALSE(only().visible);
    EXPECT_TRUE(only({.game_is_there = true}).visible && only().clicks_go_through);
    EXPECT_FALSE(only({.game_is_there = true, .hidden_by_hotkey = true}).visible);
    // Holding the key makes the overlay take clicks even though always_display_overlays is off.
    EXPECT_FALSE(only({.key_held = true}).clicks_go_through);
}

TEST_F(Placement, a_dropped_one_snaps_and_stays_on_its_screen) {
    monitors = known_monitors({{.size = {1920, 1080}}, {.position = {1920, 0}, .size = {1280, 1024}}});
    // In order: 10 short of the right edge snaps to 1920 - 200, near the middle snaps to 860, 365
    // on both axes, and far outside is pulled in to the lower left corner. The last drop has most
    // of its width beyond x = 1920, so it goes to the left edge of the second screen.
    const std::pair<Point, Point> drops[] = {{{1710, 300}, {1720, 300}},
                                             {{850, 370}, {860, 365}},
                                             {{-500, 5000}, {0, 730}},
                                             {{100, 100}, {101, 100}},
                                             {{1900, 300}, {1920, 300}}};
    for (const auto& [dropped, stands] : drops) {
        drop_overlay(*find_overlay("fuel"), on("fuel"), dropped, monitors);
        EXPECT_EQ(only().position, stands) << dropped.x;
    }
    // Holds because the last drop in the list landed on the second screen; another order of drops
    // would change it.
    EXPECT_EQ(on("fuel").monitor, monitors[1].fingerprint);
}

TEST_F(Placement, each_one_that_is_switched_on_gets_a_free_place_and_keeps_it) {
    const auto places = [&] {
        std::map<std::string_view, WantedWindow> placed;
        for (const WantedWindow& window : wanted_windows(config, Edition::coaching, monitors, {}))
            placed.emplace(window.overlay->key, window);
        return placed;
    };
    const auto switch_on = [&](std::string_view key) {
        // The place is sought while the overlay is still switched off, then it is opened.
        give_free_place(*find_overlay(key), config.ui.overlays, monitors);
        on(key);
    };
    for (const Size screen : {Size{1920, 1080}, Size{2560, 1440}}) {
        monitors = known_monitors({{.size = screen}});
        // Forgets the places found on the previous screen, so the search starts from nothing
        // again.
        config.ui.overlays = {};
        for (const char* key : {"fuel", "tires", "standings", "weather", "stint", "input_trace",
                                "pit_weather", "proximity_radar"})
            switch_on(key);
        const auto placed = places();
        ASSERT_EQ(placed.size(), 8U);
        EXPECT_EQ(placed.at("fuel").position, (Point{(screen.width - 200) / 2, (screen.height - 350) / 2}));
        // Two windows are apart if one ends before the other begins on either axis; touching edges
        // are allowed. A window is not compared with itself.
        for (const auto& [key, one] : placed)
            for (const auto& [other_key, other] : placed)
                EXPECT_TRUE(key == other_key || one.position.x + one.size.width <= other.position.x
                            || other.position.x + other.size.width <= one.position.x
                            || one.position.y + one.size.height <= other.position.y
                            || other.position.y + other.size.height <= one.position.y)
                    << key << " and " << other_key << " at " << screen.width;

        on("fuel").enabled = false;
        for (const auto& [key, window] : places()) EXPECT_EQ(window.position, placed.at(key).position) << key;
    }
    // Puts fuel right on top of tires. Switching it off and on again must not move it, although
    // its place is not free: a place chosen by dropping outranks the search.
    drop_overlay(*find_overlay("fuel"), on("fuel"), places().at("tires").position, monitors);
    on("fuel").enabled = false;
    switch_on("fuel");
    EXPECT_EQ(places().at("fuel").position, places().at("tires").position) << "where the driver wants it";
}

TEST_F(Placement, the_window_that_arranges_them_opens_where_no_overlay_lies) {
    monitors = known_monitors({{.size = {1920, 1080}}});
    EXPECT_EQ(place_beside({}, {420, 720}, monitors), (Point{750, 180}));
    const std::vector<WantedWindow> overlays{{.position = {700, 800}, .size = {520, 120}, .visible = true},
                                             {.position = {750, 180}, .size = {400, 100}, .visible = false}};
    // In the middle the window would reach down to 180 + 720 = 900, into the visible overlay at
    // 800. Moved up to 72 it ends at 792, a gap of 8. The second overlay is hidden and does not
    // count.
    EXPECT_EQ(place_beside(overlays, {420, 720}, monitors), (Point{750, 72}));
    const std::vector<WantedWindow> everywhere{{.position = {0, 0}, .size = {1920, 1080}, .visible = true}};
    EXPECT_EQ(place_beside(everywhere, {420, 720}, monitors), std::nullopt);
}

TEST(PageWatch, a_page_has_hung_after_three_questions_without_an_answer) {
    PageWatch watch;
    // has_hung is itself the question and counts it, so asking changes the state. The count is
    // kept per page, and an answer clears it for that page alone.
    for (int round = 0; round < 3; ++round) {
        EXPECT_FALSE(watch.has_hung("silent") || watch.has_hung("alive"));
        watch.answered("alive");
    }
    EXPECT_TRUE(watch.has_hung("silent"));
    // Reporting a page as hung starts its count again, so the fifth question is answered like the
    // first.
    EXPECT_FALSE(watch.has_hung("silent")) << "it has time to load";
}

}
}
