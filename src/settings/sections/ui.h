#pragma once
#include "settings/sections/bindings.h"
#include "settings/sections/overlay_server.h"
#include "settings/sections/overlays.h"

#include <map>
#include <vector>

namespace settings {

enum class DisplayUnits : std::uint8_t { metric, imperial };
constexpr auto description(Of<DisplayUnits>) { return enumeration("DisplayUnits", "metric", "imperial"); }

// Switches one overlay on and off.
struct OverlayHotkey {
    std::string overlay_name;
    PttButtonBinding button = NoButton{};
};
constexpr auto description(Of<OverlayHotkey>) {
    return record("OverlayHotkey", field<&OverlayHotkey::overlay_name>(required),
                  field<&OverlayHotkey::button>(required));
}

struct BroadcastMarqueeSettings {
    std::string ad_text = "POWERED BY www.durevarudu.example";
    bool show_ad = true;
    std::string scroll_speed = "medium";
};
constexpr auto description(Of<BroadcastMarqueeSettings>) {
    using C = BroadcastMarqueeSettings;
    return record("BroadcastMarqueeSettings", field<&C::ad_text>(), field<&C::show_ad>(),
                  field<&C::scroll_speed>());
}

// A screen in one of its modes, in the points in which windows are placed.
struct KnownScreen {
    std::string name;
    double x = 0, y = 0, width = 0, height = 0;

    bool operator==(const KnownScreen&) const = default;
};
constexpr auto description(Of<KnownScreen>) {
    using S = KnownScreen;
    return record("KnownScreen", field<&S::name>(), field<&S::x>(), field<&S::y>(), field<&S::width>(),
                  field<&S::height>());
}
using KnownScreens = std::map<std::string, KnownScreen>;  // by what OverlayConfig::monitor calls them

// What the pages and windows remember.
struct UIConfig {
    std::string theme = "dark";
    OverlaysConfig overlays = built_in_overlays();            // as they are shown now
    std::map<std::string, OverlaysConfig> overlays_per_game;  // by layout key: overlay_layouts.h
    KnownScreens known_screens;                               // also those that are away
    std::string active_overlay_layout;                        // empty: that of the selected game
    bool always_display_overlays = true;                      // shown without a game, to be placed
    std::optional<double> main_window_x, main_window_y;
    std::optional<double> layout_editor_x, layout_editor_y;
    bool transparent_overlays = true;
    bool vr_capture_mode = false;
    std::vector<std::string> open_overlay_windows;
    BroadcastMarqueeSettings broadcast_marquee;
    OverlayServerConfig overlay_server;
    std::vector<OverlayHotkey> overlay_hotkeys;
    DisplayUnits units = DisplayUnits::metric;
};
constexpr auto description(Of<UIConfig>) {
    using C = UIConfig;
    return record(
        "UIConfig", field<&C::theme>(required), field<&C::overlays>(), field<&C::overlays_per_game>(),
        field<&C::known_screens>(), field<&C::active_overlay_layout>(), field<&C::always_display_overlays>(),
        field<&C::main_window_x>(), field<&C::main_window_y>(), field<&C::layout_editor_x>(),
        field<&C::layout_editor_y>(), field<&C::transparent_overlays>(), field<&C::vr_capture_mode>(),
        field<&C::open_overlay_windows>(), field<&C::broadcast_marquee>(), field<&C::overlay_server>(),
        field<&C::overlay_hotkeys>(), field<&C::units>());
}

}
