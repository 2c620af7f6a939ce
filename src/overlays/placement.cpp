#include "overlays/placement.h"

#include "settings/settings.h"

#include <algorithm>
#include <cmath>

namespace overlays {
namespace {

// In points, as windows are placed
struct Area {
    shell::Point corner;
    shell::Size size;

    explicit Area(const MonitorInfo& monitor)
        : corner{monitor.x / monitor.scale_factor, monitor.y / monitor.scale_factor},
          size{monitor.width / monitor.scale_factor, monitor.height / monitor.scale_factor} {}

    [[nodiscard]] double distance_to(shell::Point point) const {
        return std::hypot(point.x - std::clamp(point.x, corner.x, corner.x + size.width - 1),
                          point.y - std::clamp(point.y, corner.y, corner.y + size.height - 1));
    }
};

const MonitorInfo& nearest_monitor(std::span<const MonitorInfo> monitors, shell::Point point) {
    return *std::ranges::min_element(monitors, {},
                                     [&](const MonitorInfo& each) { return Area(each).distance_to(point); });
}

shell::Size size_on(const MonitorInfo& monitor, const Overlay& overlay, double scale) {
    const auto [width, height] = settings::overlay_default_size(overlay.key);
    const shell::Size most = Area(monitor).size;
    if (!std::isfinite(scale)) scale = 1;
    return {std::min(std::max(std::round(width * scale), 40.0), most.width),
            std::min(std::max(std::round(height * scale), 20.0), most.height)};
}

double kept_within(double at, double from, double room) { return std::clamp(at, from, from + room); }

double snapped(double at, double from, double room) {
    constexpr double reach = 16;
    for (const double mark : {from, from + room / 2, from + room})
        if (std::fabs(at - mark) <= reach) return std::round(mark);
    return std::round(kept_within(at, from, room));
}

}

bool is_offered(const Overlay& overlay, const settings::Config& config) {
    const auto game = names::game_id_from_str(config.telemetry.selected_game);
    return !game || overlay.is_offered_by(*game);
}

std::vector<const Overlay*> open_overlays(const settings::Config& config, names::Edition edition) {
    std::vector<const Overlay*> open;
    for (const Overlay& overlay : catalogue()) {
        if (overlay.edition != edition || !config.ui.overlays.find(overlay.key)->enabled) continue;
        const bool may_open = overlay.opens_with_layout
                              || std::ranges::count(config.ui.open_overlay_windows, overlay.label()) > 0;
        if (may_open && is_offered(overlay, config)) open.push_back(&overlay);
    }
    return open;
}

std::vector<WantedWindow> wanted_windows(const settings::Config& config, names::Edition edition,
                                         std::span<const MonitorInfo> monitors, Showing showing) {
    std::vector<WantedWindow> wanted;
    if (monitors.empty()) return wanted;
    const bool positioning = config.ui.always_display_overlays;
    for (const Overlay* overlay : open_overlays(config, edition)) {
        const settings::OverlayConfig& stored = *config.ui.overlays.find(overlay->key);
        const shell::Size size = size_on(monitor_to_show_on(monitors, stored), *overlay, stored.scale);
        shell::Point at = window_position(monitors, stored, size);
        // One that has grown at the edge moves in.
        const Area area(nearest_monitor(monitors, at));
        at.x = kept_within(at.x, area.corner.x, std::max(area.size.width - size.width, 0.0));
        at.y = kept_within(at.y, area.corner.y, std::max(area.size.height - size.height, 0.0));
        wanted.push_back({.overlay = overlay,
                          .position = at,
                          .size = size,
                          .opacity = {.all = std::min(stored.opacity / 100.0, 1.0),
                                      .darkest = config.ui.transparent_overlays ? 0.85 : 1},
                          .visible = (showing.game_is_there || positioning) && !showing.hidden_by_hotkey,
                          .clicks_go_through = !positioning && !showing.key_held});
    }
    return wanted;
}

void drop_overlay(const Overlay& overlay, settings::OverlayConfig& stored, shell::Point at,
                  std::span<const MonitorInfo> monitors) {
    if (!monitors.empty()) {
        const shell::Size held = size_on(monitor_to_show_on(monitors, stored), overlay, stored.scale);
        const MonitorInfo& monitor =
            nearest_monitor(monitors, {at.x + held.width / 2, at.y + held.height / 2});
        const shell::Size size = size_on(monitor, overlay, stored.scale);
        const Area area(monitor);
        at = {snapped(at.x, area.corner.x, area.size.width - size.width),
              snapped(at.y, area.corner.y, area.size.height - size.height)};
        stored.monitor = monitor.fingerprint;
    }
    const settings::OverlayConfig not_placed;
    stored.x = at.x == not_placed.x && at.y == not_placed.y ? at.x + 1 : at.x;
    stored.y = at.y;
}

}
