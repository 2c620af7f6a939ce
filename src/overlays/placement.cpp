/*
 * Works out which overlay windows there should be and where they lie, from the settings and the
 * list of screens. wanted_windows picks the overlays with open_overlays, places them with
 * places_of and adds how each is shown. place_of turns a stored position into one on a screen that
 * is there now, and free_place finds a gap between rectangles for whoever needs one. Lengths are
 * in points here, so a MonitorInfo goes through Area before it is compared with a window. The
 * helpers need at least one screen; the functions that are handed the list from outside check that
 * first.
 */
#include "overlays/placement.h"

#include "settings/settings.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace overlays {
namespace {

// In points, as windows are placed
struct Area {
    shell::Point corner;
    shell::Size size;

    Area(shell::Point at, shell::Size extent) : corner(at), size(extent) {}
    // Pixels divided by the scale: a screen 3840 wide at scale 2 is 1920 points wide, and one that
    // starts at pixel 3840 starts at point 1920.
    explicit Area(const MonitorInfo& monitor)
        : corner{monitor.x / monitor.scale_factor, monitor.y / monitor.scale_factor},
          size{monitor.width / monitor.scale_factor, monitor.height / monitor.scale_factor} {}

    // Zero for a point on the area. The far edge no longer belongs to it: with corner 0 and width
    // 1920 the last point is 1919, so 1920 is nearer to a neighbour that starts there.
    [[nodiscard]] double distance_to(shell::Point point) const {
        return std::hypot(point.x - std::clamp(point.x, corner.x, corner.x + size.width - 1),
                          point.y - std::clamp(point.y, corner.y, corner.y + size.height - 1));
    }
    // The comparisons are strict: two that only share an edge do not overlap.
    [[nodiscard]] bool overlaps(const Area& other) const {
        return corner.x < other.corner.x + other.size.width && other.corner.x < corner.x + size.width
               && corner.y < other.corner.y + other.size.height && other.corner.y < corner.y + size.height;
    }
    [[nodiscard]] bool holds(const Area& other) const {
        return other.corner.x >= corner.x && other.corner.x + other.size.width <= corner.x + size.width
               && other.corner.y >= corner.y && other.corner.y + other.size.height <= corner.y + size.height;
    }
};

// The list must not be empty, as the result is dereferenced. Of two equally near screens the
// earlier one wins.
const MonitorInfo& nearest_monitor(std::span<const MonitorInfo> monitors, shell::Point point) {
    return *std::ranges::min_element(monitors, {},
                                     [&](const MonitorInfo& each) { return Area(each).distance_to(point); });
}

// The default size times the scale, at least 40 by 20. The screen has the last word, so a window
// never gets larger than the screen it is sized for.
shell::Size size_on(const MonitorInfo& monitor, const Overlay& overlay, double scale) {
    const auto [width, height] = settings::overlay_default_size(overlay.key);
    const shell::Size most = Area(monitor).size;
    // A NaN would pass through max and min unchanged and become the size.
    if (!std::isfinite(scale)) scale = 1;
    return {std::min(std::max(std::round(width * scale), 40.0), most.width),
            std::min(std::max(std::round(height * scale), 20.0), most.height)};
}

// The room must not be negative: clamp needs its bounds in order.
double kept_within(double at, double from, double room) { return std::clamp(at, from, from + room); }

// The room is what the window leaves free on the screen, so the marks are the near edge, the
// middle and the far edge. From 0 with a room of 1000, 510 becomes 500, 1012 becomes 1000 and 30
// stays 30. If two marks are in reach, the earlier one wins.
double snapped(double at, double from, double room) {
    constexpr double reach = 16;
    for (const double mark : {from, from + room / 2, from + room})
        if (std::fabs(at - mark) <= reach) return std::round(mark);
    return std::round(kept_within(at, from, room));
}

// A built-in place counts from the corner of the first screen, which need not be the desktop's.
settings::OverlayConfig on_first_screen(const Overlay& overlay, settings::OverlayConfig stored,
                                        shell::Point corner) {
    const auto is_at = [&](const auto& place) { return stored.x == place.x && stored.y == place.y; };
    const bool was_dropped = !stored.monitor.value_or("").empty();
    const bool stands_in_the_middle = is_at(settings::OverlayConfig{});
    const auto built_in = std::ranges::find(settings::overlay_rows, overlay.key, &settings::OverlayRow::key);
    // Only a position that still equals the table's is shifted: 20, 30 on a first screen at 1920,
    // 0 becomes 1940, 30. This works on a copy, so the settings keep the built-in numbers and the
    // shift is not added twice. An overlay's key needs a row in the table.
    if (was_dropped || stands_in_the_middle || !is_at(*built_in)) return stored;
    stored.x += corner.x;
    stored.y += corner.y;
    return stored;
}

Area place_of(const Overlay& overlay, const settings::OverlayConfig& settings,
              std::span<const MonitorInfo> monitors) {
    const settings::OverlayConfig stored = on_first_screen(overlay, settings, Area(monitors.front()).corner);
    const shell::Size size = size_on(monitor_to_show_on(monitors, stored), overlay, stored.scale);
    shell::Point at = window_position(monitors, stored, size);
    // One that has grown at the edge moves in.
    const Area area(nearest_monitor(monitors, at));
    // The screen nearest to the position need not be the one the size was made for. If the window
    // is larger than it, the room is 0 and the window starts at the corner.
    at.x = kept_within(at.x, area.corner.x, std::max(area.size.width - size.width, 0.0));
    at.y = kept_within(at.y, area.corner.y, std::max(area.size.height - size.height, 0.0));
    return {at, size};
}

// The default coordinates mark an overlay that has no place yet. A real place that equals both of
// them is stored one point further right, so that it is not taken for that.
void store_position(settings::OverlayConfig& stored, shell::Point at) {
    const settings::OverlayConfig not_placed;
    stored.x = at.x == not_placed.x && at.y == not_placed.y ? at.x + 1 : at.x;
    stored.y = at.y;
}

// The nearest one beside the others. None: the screen is full.
std::optional<shell::Point> free_place(const Area& wanted, std::span<const Area> others, const Area& screen) {
    constexpr double gap = 8;
    // A free place nearest to the wanted one keeps its row or column or lies right beside another
    // window. For one at 100 that is 200 wide, a window of 50 may start at 42 or 308. Columns and
    // rows of different windows are combined as well.
    std::vector<double> columns{wanted.corner.x}, rows{wanted.corner.y};
    for (const auto& [corner, size] : others) {
        columns.insert(columns.end(), {corner.x - gap - wanted.size.width, corner.x + size.width + gap});
        rows.insert(rows.end(), {corner.y - gap - wanted.size.height, corner.y + size.height + gap});
    }
    std::optional<shell::Point> nearest;
    double least = std::numeric_limits<double>::infinity();
    for (const double x : columns) {
        for (const double y : rows) {
            const Area place({std::round(x), std::round(y)}, wanted.size);
            const double away = std::hypot(x - wanted.corner.x, y - wanted.corner.y);
            // The cheap test comes first. The wanted corner is itself a candidate at distance 0,
            // so it is kept if nothing is in its way.
            if (away >= least || !screen.holds(place)
                || std::ranges::any_of(others, [&](const Area& other) { return other.overlaps(place); }))
                continue;
            nearest = place.corner;
            least = away;
        }
    }
    return nearest;
}

// Those whose screen is away would all lie at one edge of the first: they make room for each other.
std::vector<Area> places_of(std::span<const Overlay* const> open, const settings::OverlaysConfig& stored,
                            std::span<const MonitorInfo> monitors) {
    std::vector<Area> places, taken;
    std::vector<std::size_t> guests;
    // One place for each open overlay, in the same order: wanted_windows pairs the two lists by
    // index.
    for (const Overlay* overlay : open) {
        const settings::OverlayConfig& own = *stored.find(overlay->key);
        places.push_back(place_of(*overlay, own, monitors));
        const std::string screen = own.monitor.value_or("");
        if (screen.empty() || find_monitor(monitors, screen))
            taken.push_back(places.back());
        else
            guests.push_back(places.size() - 1);
    }
    // Guests come after all the others, so they never push away an overlay that is on its own
    // screen. Each one placed is taken for the next guest; if the screen is full, it stays where
    // it was and overlaps.
    for (const std::size_t guest : guests) {
        Area& place = places[guest];
        if (std::ranges::any_of(taken, [&](const Area& other) { return other.overlaps(place); }))
            place.corner = free_place(place, taken, Area(monitors.front())).value_or(place.corner);
        taken.push_back(place);
    }
    return places;
}

}

// If the setting names no known game, every overlay is offered.
bool is_offered(const Overlay& overlay, const settings::Config& config) {
    const auto game = names::game_id_from_str(config.telemetry.selected_game);
    return !game || overlay.is_offered_by(*game);
}

// The pointers lead into the catalogue itself; WindowManager uses them to tell overlays apart.
std::vector<const Overlay*> open_overlays(const settings::Config& config, names::Edition edition) {
    std::vector<const Overlay*> open;
    for (const Overlay& overlay : catalogue()) {
        if (overlay.edition != edition || !config.ui.overlays.find(overlay.key)->enabled) continue;
        if (is_offered(overlay, config)) open.push_back(&overlay);
    }
    return open;
}

std::vector<WantedWindow> wanted_windows(const settings::Config& config, names::Edition edition,
                                         std::span<const MonitorInfo> monitors, Showing showing) {
    std::vector<WantedWindow> wanted;
    // Without a screen there is no place to work out, and the empty answer makes WindowManager
    // close its overlay windows.
    if (monitors.empty()) return wanted;
    const bool positioning = config.ui.always_display_overlays;
    const std::vector<const Overlay*> open = open_overlays(config, edition);
    const std::vector<Area> places = places_of(open, config.ui.overlays, monitors);
    for (std::size_t i = 0; i < open.size(); ++i) {
        const Overlay* overlay = open[i];
        const Area& place = places[i];
        const settings::OverlayConfig& stored = *config.ui.overlays.find(overlay->key);
        // A hidden overlay is still in the list, with visible false, so its window is kept. The
        // hotkey hides even while overlays are being positioned. An opacity of 80 becomes 0.8, and
        // anything above 100 counts as 1.
        wanted.push_back({.overlay = overlay,
                          .position = place.corner,
                          .size = place.size,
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
        // The middle of the window decides on which screen it was dropped. At 1800 and 300 wide
        // its middle is 1950, so it goes to a second screen that starts at 1920 and is moved in to
        // 1920. This size must be taken before the stored screen is replaced.
        const shell::Size held = size_on(monitor_to_show_on(monitors, stored), overlay, stored.scale);
        const MonitorInfo& monitor =
            nearest_monitor(monitors, {at.x + held.width / 2, at.y + held.height / 2});
        // Measured again, because the new screen may be smaller than the old one.
        const shell::Size size = size_on(monitor, overlay, stored.scale);
        const Area area(monitor);
        at = {snapped(at.x, area.corner.x, area.size.width - size.width),
              snapped(at.y, area.corner.y, area.size.height - size.height)};
        // From now on it counts as dropped: on_first_screen no longer shifts it and
        // give_free_place leaves it alone.
        stored.monitor = monitor.fingerprint;
    }
    store_position(stored, at);
}

void give_free_place(const Overlay& overlay, settings::OverlaysConfig& stored,
                     std::span<const MonitorInfo> monitors) {
    settings::OverlayConfig& own = *stored.find(overlay.key);
    const bool was_dropped = !own.monitor.value_or("").empty();
    if (was_dropped || monitors.empty()) return;
    std::vector<Area> others;
    for (const Overlay& other : catalogue()) {
        const settings::OverlayConfig& its = *stored.find(other.key);
        // Those switched on count even if the selected game does not offer them.
        if (&other != &overlay && other.edition == overlay.edition && its.enabled)
            others.push_back(place_of(other, its, monitors));
    }
    const Area wanted = place_of(overlay, own, monitors);
    if (std::ranges::none_of(others, [&](const Area& other) { return other.overlaps(wanted); })) return;
    // The screen is left unset, so the overlay still counts as never dropped. Without room nothing
    // is stored and it stays where it overlaps.
    if (const auto free = free_place(wanted, others, Area(nearest_monitor(monitors, wanted.corner))))
        store_position(own, *free);
}

std::optional<shell::Point> place_beside(std::span<const WantedWindow> overlays, shell::Size size,
                                         std::span<const MonitorInfo> monitors) {
    if (monitors.empty()) return std::nullopt;
    const Area screen(monitors.front());
    std::vector<Area> others;
    for (const WantedWindow& each : overlays)
        if (each.visible) others.emplace_back(each.position, each.size);
    // The search starts from the middle of the first screen. A window larger than that screen gets
    // no place at all.
    const shell::Point middle{screen.corner.x + (screen.size.width - size.width) / 2,
                              screen.corner.y + (screen.size.height - size.height) / 2};
    return free_place({middle, size}, others, screen);
}

}
