#pragma once
#include "settings/sections/ui.h"
#include "shell/window.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace overlays {

// A screen of the desktop, in physical pixels.
struct MonitorInfo {
    std::string id;           // "monitor_0", by its place in the list: this is how older settings name it
    std::string fingerprint;  // "fp:5bc07c03a8670d15": the same screen in the same place, in every run
    std::string name;
    std::int32_t x = 0, y = 0;
    std::uint32_t width = 0, height = 0;
    double scale_factor = 1;
    bool is_primary = false;
    settings::KnownScreens other_modes;    // the same screen at another resolution, scale, place or name
    settings::KnownScreens stands_in_for;  // of the first: screens that are away
};

[[nodiscard]] std::vector<MonitorInfo> known_monitors(const std::vector<shell::Monitor>& listed,
                                                      const settings::KnownScreens& known = {});
// Adds those that are there, and forgets those that are away and have no overlay.
[[nodiscard]] settings::KnownScreens remembered_screens(std::span<const MonitorInfo> monitors,
                                                        const settings::UIConfig& ui);
// By what a setting calls it: fingerprint, id, name or the fingerprint of another mode. Null when it is not
// there now.
[[nodiscard]] const MonitorInfo* find_monitor(std::span<const MonitorInfo> monitors,
                                              std::string_view reference);

// Screens come and go; an overlay must stay where somebody can see it.
struct OverlayCheck {
    std::span<const MonitorInfo> monitors;
    const settings::KnownScreens& known;
    std::string_view tag;  // whose lines they are in the log
};
// How many things were put right: the name of its screen, its position.
int check_overlay_position(const OverlayCheck& check, std::string_view overlay_name,
                           settings::OverlayConfig& overlay);
int validate_overlay_positions(const OverlayCheck& check, settings::OverlaysConfig& overlays);

// One that has no screen yet, or whose own is away, stands on the first. There must be one.
[[nodiscard]] const MonitorInfo& monitor_to_show_on(std::span<const MonitorInfo> monitors,
                                                    const settings::OverlayConfig& overlay);
// Where a window of that size shows the overlay now. What is stored stays true for the mode in which the
// screen was then: a game may change it for an evening.
[[nodiscard]] shell::Point window_position(std::span<const MonitorInfo> monitors,
                                           const settings::OverlayConfig& overlay, shell::Size size);

}
