#pragma once
#include "overlays/catalogue.h"
#include "overlays/monitors.h"

namespace settings {
struct Config;
}

// Which overlay windows there should be, and where. Nothing here touches a window.
namespace overlays {

// What decides beside the settings
struct Showing {
    bool game_is_there = false;
    bool hidden_by_hotkey = false;
    bool key_held = false;  // the one that unlocks them for dragging
};

struct WantedWindow {
    const Overlay* overlay;
    shell::Point position;
    shell::Size size;
    shell::Opacity opacity;
    bool visible, clicks_go_through;
};

[[nodiscard]] bool is_offered(const Overlay& overlay,
                              const settings::Config& config);  // by the selected game
[[nodiscard]] std::vector<const Overlay*> open_overlays(const settings::Config& config,
                                                        names::Edition edition);
[[nodiscard]] std::vector<WantedWindow> wanted_windows(const settings::Config& config, names::Edition edition,
                                                       std::span<const MonitorInfo> monitors,
                                                       Showing showing);

// The overlay was dropped there: it snaps to the edges and the middle of its screen, and stays on it.
void drop_overlay(const Overlay& overlay, settings::OverlayConfig& stored, shell::Point at,
                  std::span<const MonitorInfo> monitors);

// One that the driver has never dropped anywhere moves beside those that are switched on, if there is room.
void give_free_place(const Overlay& overlay, settings::OverlaysConfig& stored,
                     std::span<const MonitorInfo> monitors);

// For the window that arranges them: overlays lie above every other window. None: they leave no room on the
// first screen.
[[nodiscard]] std::optional<shell::Point> place_beside(std::span<const WantedWindow> overlays,
                                                       shell::Size size,
                                                       std::span<const MonitorInfo> monitors);

}
