#include "base/log.h"
#include "overlays/monitor_watch.h"
#include "settings/temporary_settings.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace overlays;
using settings::OverlayConfig;

namespace {

const shell::Monitor full_hd{.size = {1920, 1080}};
const shell::Monitor beside{.name = "TV", .position = {1920, 0}, .size = {1280, 720}, .scale_factor = 1.5};

TEST(Monitors, are_known_by_a_stable_fingerprint) {
    const auto monitors = known_monitors({full_hd, beside});
    EXPECT_EQ(monitors[0].name, "Display 1");
    EXPECT_EQ(monitors[0].fingerprint, "fp:5bc07c03a8670d15");
    EXPECT_TRUE(monitors[0].is_primary);
    EXPECT_EQ(monitors[1].width, 1920) << "in pixels";
    EXPECT_EQ(monitors[1].x, 2880);
    EXPECT_FALSE(monitors[1].is_primary);

    shell::Monitor moved = full_hd;
    moved.position.x = 1;
    EXPECT_NE(known_monitors({moved})[0].fingerprint, monitors[0].fingerprint);
}

TEST(OverlayPositions, stay_in_sight_of_their_monitor) {
    const auto one = known_monitors({full_hd}), two = known_monitors({full_hd, beside});
    const std::string first = one[0].fingerprint, second = two[1].fingerprint;
    const settings::KnownScreens known{{"fp:away", {}}};
    const double nan = std::nan(""), infinite = std::numeric_limits<double>::infinity();
    const struct {
        const char* what;
        const std::vector<MonitorInfo>& monitors;
        std::optional<std::string> reference;
        double x, y;
        int fixes;
        std::optional<std::string> then;
        double then_x, then_y;
    } cases[] = {
        {"no reference", one, std::nullopt, 9000, 0, 0, std::nullopt, 9000, 0},
        {"empty reference", one, "", 9000, 0, 0, "", 9000, 0},
        {"in sight", one, first, 1870, 1030, 0, first, 1870, 1030},
        {"outside", one, first, 3000, -10, 1, first, 1870, 0},
        {"older reference", two, "monitor_1", 2000, 100, 1, second, 2000, 100},
        {"by name, outside", two, "TV", 0, 900, 2, second, 1920, 670},
        {"gone, and fits", one, "fp:gone", 500, 500, 1, first, 500, 500},
        {"gone, and does not fit", one, "fp:gone", 2500, 500, 0, "fp:gone", 2500, 500},
        {"gone, and several are left", two, "fp:gone", 500, 500, 0, "fp:gone", 500, 500},
        {"away, and fits", one, "fp:away", 500, 500, 0, "fp:away", 500, 500},
        {"not placed yet", two, second, 100, 100, 0, second, 100, 100},
        {"no number", one, first, nan, 5, 1, first, 100, 100},
        {"no end", one, first, 5, infinite, 1, first, 100, 100},
    };
    for (const auto& c : cases) {
        OverlayConfig overlay{.x = c.x, .y = c.y, .monitor = c.reference};
        EXPECT_EQ(check_overlay_position({c.monitors, known, "TEST"}, "fuel", overlay), c.fixes) << c.what;
        EXPECT_EQ(overlay.monitor, c.then) << c.what;
        EXPECT_EQ(overlay.x, c.then_x) << c.what;
        EXPECT_EQ(overlay.y, c.then_y) << c.what;
    }
}

TEST(OverlayWindows, stand_on_a_monitor_that_is_there) {
    const auto two = known_monitors({full_hd, beside});
    const std::string second = two[1].fingerprint;
    const struct {
        const char* what;
        std::optional<std::string> monitor;
        double x, y;
        shell::Point then;
    } cases[] = {
        {"at its place", second, 2000, 300, {2000, 300}},
        {"out of sight", second, 5000, 300, {3150, 300}},
        {"its monitor is away", "fp:gone", 2500, 300, {1870, 300}},
        {"tied to none", std::nullopt, 2000, 300, {2000, 300}},
        {"tied to none, and nowhere", "", 9000, 300, {1870, 300}},
        {"not placed yet", second, 100, 100, {2460, 310}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(window_position(two, {.x = c.x, .y = c.y, .monitor = c.monitor}, {200, 100}), c.then)
            << c.what;
}

struct Watch : testing::Test, settings::TemporarySettings {
    LogCapture log;
    std::unique_ptr<settings::SettingsStore> store = start();
    std::vector<shell::Monitor> plugged_in{full_hd};
    std::vector<std::string> events;
    std::size_t rehomed_on = 0;
    MonitorWatch watch{
        {.list = [this] { return plugged_in; },
         .rehome = [this](const std::vector<MonitorInfo>& monitors) { rehomed_on = monitors.size(); },
         .settings = *store,
         .emit = [this](std::string_view event, const std::string&) { events.emplace_back(event); }}};

    void place(std::string_view overlay, std::string monitor, double x, double y) {
        ASSERT_TRUE(store->change([&](settings::Config& config) {
            OverlayConfig& placed = *config.ui.overlays.find(overlay);
            placed.monitor = std::move(monitor);
            placed.x = x;
            placed.y = y;
        }));
    }
    [[nodiscard]] OverlayConfig stored(std::string_view overlay) {
        return *start()->get()->ui.overlays.find(overlay);
    }
};

TEST_F(Watch, puts_the_stored_places_right_after_the_start) {
    place("delta", "monitor_0", 3000, -10);
    watch.look_at_start();
    EXPECT_TRUE(log.has("[STARTUP] Overlay position validation: 2 fixes applied"));
    EXPECT_EQ(stored("delta").x, 1870);
    EXPECT_EQ(stored("delta").y, 0);
    EXPECT_EQ(stored("delta").monitor, "fp:5bc07c03a8670d15");
    EXPECT_EQ(events, (std::vector<std::string>{"overlay-settings-update"}));

    watch.look_at_start();
    EXPECT_TRUE(log.has("[STARTUP] Overlay position validation: all positions valid"));
}

// The laptop's own screen is the only one then, and it holds the places from the other.
TEST_F(Watch, an_undocked_laptop_keeps_the_places_on_the_desk) {
    const shell::Monitor desk{.name = "desk", .size = {2560, 1440}};
    const shell::Monitor laptop{.name = "laptop", .position = {2560, 0}, .size = {1920, 1080}};
    const std::string on_desk = known_monitors({desk})[0].fingerprint;
    plugged_in = {desk, laptop};
    watch.look_at_start();
    place("fuel", on_desk, 500, 300);
    place("delta", on_desk, 2300, 300);

    plugged_in = {{.name = "laptop", .size = {1920, 1080}}};
    watch.look();
    watch.look_at_start();  // the program is started on the couch, too
    for (const auto& [overlay, x] : {std::pair("fuel", 500), {"delta", 2300}}) {
        EXPECT_EQ(stored(overlay).monitor, on_desk) << overlay;
        EXPECT_EQ(stored(overlay).x, x) << overlay;
    }
}

TEST_F(Watch, overlays_stay_on_a_screen_that_changes_its_mode) {
    const shell::Monitor left{.name = "left", .size = {1920, 1080}};
    const shell::Monitor game{.name = "game", .position = {1920, 0}, .size = {2560, 1440}};
    const shell::Size size{200, 100};
    plugged_in = {left, game};
    watch.look_at_start();
    const std::string as_arranged = known_monitors({game})[0].fingerprint;
    place("fuel", as_arranged, 4280, 1340);  // the lower right corner
    place("delta", as_arranged, 3100, 0);    // the middle

    const struct {
        const char* what;
        std::vector<shell::Monitor> screens;
        shell::Point fuel, delta;
    } cases[] = {
        {"lower resolution",
         {left, {.name = "game", .position = {1920, 0}, .size = {1920, 1080}}},
         {3640, 980},
         {2780, 0}},
        {"a wider one beside it",
         {{.name = "left", .size = {2560, 1080}},
          {.name = "game", .position = {2560, 0}, .size = {2560, 1440}}},
         {4920, 1340},
         {3740, 0}},
        {"another scale",
         {left, {.name = "game", .position = {1920, 0}, .size = {1280, 720}, .scale_factor = 2}},
         {3000, 620},
         {2460, 0}},
        {"under another name, with a new driver",
         {left, {.name = "DP-2", .position = {1920, 0}, .size = {2560, 1440}}},
         {4280, 1340},
         {3100, 0}},
        {"as before", {left, game}, {4280, 1340}, {3100, 0}},
    };
    for (const auto& c : cases) {
        plugged_in = c.screens;
        watch.look();
        watch.look_at_start();  // a day later
        const auto config = start()->get();
        const auto now = known_monitors(plugged_in, config->ui.known_screens);
        EXPECT_EQ(window_position(now, stored("fuel"), size), c.fuel) << c.what;
        EXPECT_EQ(window_position(now, stored("delta"), size), c.delta) << c.what;
    }
    EXPECT_EQ(start()->get()->ui.known_screens.size(), 2U) << "modes without an overlay are forgotten";
}

TEST_F(Watch, looks_again_when_a_monitor_comes_or_goes) {
    plugged_in = {full_hd, beside};
    watch.look_at_start();
    place("fuel", known_monitors(plugged_in)[1].fingerprint, 2000, 100);
    watch.look();
    EXPECT_EQ(events, std::vector<std::string>());

    plugged_in = {full_hd};
    watch.look();
    EXPECT_EQ(events, (std::vector<std::string>{"monitor-set-changed"}));
    EXPECT_EQ(stored("fuel").x, 2000) << "it comes back with its monitor";
    EXPECT_EQ(rehomed_on, 1U);

    plugged_in = {};
    watch.look();
    EXPECT_TRUE(log.has("[MONITOR] Refreshed: 1 -> 0 monitor(s)"));
    EXPECT_TRUE(log.has("[MONITOR_POLL] No monitors currently detected"));
    EXPECT_EQ(events.size(), 1);
}

}
