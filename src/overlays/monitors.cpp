/*
 * Decides on which screen and at which point an overlay's window stands, and repairs stored places
 * that no longer fit. The listed screens are first given fingerprints and joined with the
 * remembered ones, which are attached either as other modes of a present screen or as absent
 * screens that the first one stands in for. Checking a place may rewrite the stored config,
 * whereas window_position only calculates, so an overlay finds its old place again when its screen
 * returns. MonitorInfo counts in pixels, while remembered screens and overlay positions are in
 * points, and Area brings both to points.
 */
#include "overlays/monitors.h"

#include "base/log.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/params.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

namespace overlays {
namespace {

using settings::OverlayConfig;

// SipHash-1-3 without a key.
std::uint64_t stable_hash(std::string_view bytes) {
    const std::unique_ptr<EVP_MAC, decltype(&EVP_MAC_free)> method(EVP_MAC_fetch(nullptr, "SIPHASH", nullptr),
                                                                   EVP_MAC_free);
    const std::unique_ptr<EVP_MAC_CTX, decltype(&EVP_MAC_CTX_free)> hasher(EVP_MAC_CTX_new(method.get()),
                                                                           EVP_MAC_CTX_free);
    std::size_t size = 8;
    unsigned compression_rounds = 1, final_rounds = 3;
    // The parameters hold the addresses of the variables above, which must therefore stay alive
    // and in place until the init call has read them.
    const std::array parameters{OSSL_PARAM_construct_size_t(OSSL_MAC_PARAM_SIZE, &size),
                                OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_C_ROUNDS, &compression_rounds),
                                OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_D_ROUNDS, &final_rounds),
                                OSSL_PARAM_construct_end()};
    constexpr std::array<unsigned char, 16> no_key{};
    EVP_MAC_init(hasher.get(), no_key.data(), no_key.size(), parameters.data());
    EVP_MAC_update(hasher.get(), reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
    std::uint64_t hash = 0;
    EVP_MAC_final(hasher.get(), reinterpret_cast<unsigned char*>(&hash), &size, sizeof hash);
    return hash;
}

// Fingerprints are stored in the settings as references to screens. Another hash, another order of
// the fields or another type for one of them would make the stored references unknown.
std::string fingerprint(const MonitorInfo& monitor) {
    // The byte 0xFF does not occur in UTF-8 text, so it marks clearly where the name ends and the
    // numbers begin.
    std::string bytes = monitor.name + '\xFF';
    const auto append = [&](auto value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    append(monitor.width);
    append(monitor.height);
    append(monitor.x);
    append(monitor.y);
    append(monitor.scale_factor);
    return fmt::format("fp:{:016x}", stable_hash(bytes));
}

// In the points in which windows are placed.
struct Area {
    double left, top, width, height;

    explicit Area(const settings::KnownScreen& screen)
        : left(screen.x), top(screen.y), width(screen.width), height(screen.height) {}
    explicit Area(const MonitorInfo& monitor) {
        // A scale of zero or less counts as 1, which avoids dividing by it. With a scale of 1.25,
        // 2560 pixels become 2048 points.
        const double scale = monitor.scale_factor > 0 ? monitor.scale_factor : 1;
        left = monitor.x / scale;
        top = monitor.y / scale;
        width = monitor.width / scale;
        height = monitor.height / scale;
    }
    bool operator==(const Area&) const = default;
    // The right and bottom edges are left out, so a point on the seam of two adjoining screens
    // belongs to one of them: a screen 1920 wide at 0 holds 1919 but not 1920.
    [[nodiscard]] bool holds(const shell::Point& point) const {
        return point.x >= left && point.x < left + width && point.y >= top && point.y < top + height;
    }
};

double clamped(double value, double first, double length) {
    constexpr double margin = 50;  // so much stays in sight
    // A screen 1920 wide at 0 allows 0 to 1870. The inner max serves a screen narrower than the
    // margin, where the upper bound would fall below the lower one, which std::clamp does not
    // permit.
    return std::clamp(value, first, std::max(first + length - margin, first));
}

// The default place of a config doubles as the mark of an overlay that was never placed, so it
// must not be clamped or carried over like a real position.
constexpr shell::Point not_placed{OverlayConfig{}.x, OverlayConfig{}.y};

shell::Point visible_position(const shell::Point& position, const Area& area) {
    // NaN and infinity cannot be clamped to anything sensible, so such a place is treated as never
    // set.
    if (!std::isfinite(position.x) || !std::isfinite(position.y)) return not_placed;
    if (position == not_placed) return position;  // its window will stand in the middle
    return {clamped(position.x, area.left, area.width), clamped(position.y, area.top, area.height)};
}

// From edge to edge: what stood at the right edge or in the middle stands there again.
double carried_over(double at, double from, double room, double to, double new_room) {
    // The room is the screen's width less the window's. A window 400 wide at 1520 on a screen of
    // 1920 has used all its room of 1520, a share of 1, and goes to 2160 on a screen of 2560. A
    // window that fills the old screen has no room and gets share 0, the left or top edge.
    const double share = room > 0 ? std::clamp((at - from) / room, 0.0, 1.0) : 0;
    return std::round(to + share * std::max(new_room, 0.0));
}

shell::Point carried_over(const shell::Point& at, const Area& from, const Area& to, shell::Size size) {
    return {carried_over(at.x, from.left, from.width - size.width, to.left, to.width - size.width),
            carried_over(at.y, from.top, from.height - size.height, to.top, to.height - size.height)};
}

// It may come back, and the overlay with it. Only where nothing is known of it, and the overlay stands well
// on the one that is there, is it the same screen under another name.
int stay_with_absent_monitor(const OverlayCheck& check, std::string_view overlay_name,
                             OverlayConfig& overlay) {
    const auto& [monitors, known, tag] = check;
    // With several screens nobody could tell which one has been renamed, so only a single screen
    // qualifies. The caller has already made sure that the overlay names a monitor.
    if (monitors.size() != 1 || known.contains(*overlay.monitor)
        || !Area(monitors[0]).holds({overlay.x, overlay.y})) {
        log_info(
            "[{}] {} saved monitor '{}' not found in current set, leaving config intact (will fall back to "
            "primary at render; auto-restored if monitor reappears)",
            tag, overlay_name, *overlay.monitor);
        return 0;
    }
    log_info(
        "[{}] {} rebinding saved monitor '{}' -> '{}' (single monitor enumerated and saved position fits)",
        tag, overlay_name, *overlay.monitor, monitors[0].fingerprint);
    overlay.monitor = monitors[0].fingerprint;
    return 1;
}

}

std::vector<MonitorInfo> known_monitors(const std::vector<shell::Monitor>& listed,
                                        const settings::KnownScreens& known) {
    std::vector<MonitorInfo> monitors;
    for (const shell::Monitor& monitor : listed) {
        const std::size_t number = monitors.size();
        // The shell gives points, and these are turned into whole pixels: 1536 points at a scale
        // of 1.25 are 1920 pixels.
        const auto pixels = [&](double points) { return std::lround(points * monitor.scale_factor); };
        MonitorInfo info{.id = fmt::format("monitor_{}", number),
                         .name = monitor.name.empty() ? fmt::format("Display {}", number + 1) : monitor.name,
                         .x = static_cast<std::int32_t>(pixels(monitor.position.x)),
                         .y = static_cast<std::int32_t>(pixels(monitor.position.y)),
                         .width = static_cast<std::uint32_t>(pixels(monitor.size.width)),
                         .height = static_cast<std::uint32_t>(pixels(monitor.size.height)),
                         .scale_factor = monitor.scale_factor,
                         .is_primary = number == 0};
        // Taken once name, place, size and scale are filled in, since it is computed from them.
        info.fingerprint = fingerprint(info);
        monitors.push_back(std::move(info));
    }
    for (const auto& [mode, screen] : known) {
        // The name decides if a present screen bears it. Only otherwise is a screen with exactly
        // the same place and size taken for the remembered one.
        const bool is_named = std::ranges::count(monitors, screen.name, &MonitorInfo::name) > 0;
        bool is_there = false;
        for (MonitorInfo& monitor : monitors) {
            // Another cable or driver may have given it another name.
            const bool is_same = is_named ? screen.name == monitor.name : Area(screen) == Area(monitor);
            // The entry for the mode that the screen is in now is no other mode, and so is left
            // out. The rest let find_monitor recognise the screen by a fingerprint from before its
            // resolution, place or scale changed.
            if (is_same && mode != monitor.fingerprint) monitor.other_modes.emplace(mode, screen);
            is_there |= is_same;
        }
        // The first screen, which counts as the primary, keeps the measures of an absent one, so
        // that window_position can carry overlays over in proportion.
        if (!is_there && !monitors.empty()) monitors.front().stands_in_for.emplace(mode, screen);
    }
    return monitors;
}

settings::KnownScreens remembered_screens(std::span<const MonitorInfo> monitors,
                                          const settings::UIConfig& ui) {
    const auto is_used_in = [](const settings::OverlaysConfig& layout, const std::string& screen) {
        return std::ranges::count(layout.all, screen, &OverlayConfig::monitor) > 0;
    };
    settings::KnownScreens screens = ui.known_screens;
    // A screen is forgotten when no overlay refers to it, neither in the current layout nor in a
    // stored one. This comes before the present screens are entered below, which are kept whether
    // used or not.
    std::erase_if(screens, [&](const auto& known) {
        return !is_used_in(ui.overlays, known.first)
               && std::ranges::none_of(ui.overlays_per_game, [&](const auto& layout) {
                      return is_used_in(layout.second, known.first);
                  });
    });
    for (const MonitorInfo& monitor : monitors) {
        const Area area(monitor);
        screens[monitor.fingerprint] = {monitor.name, area.left, area.top, area.width, area.height};
    }
    return screens;
}

const MonitorInfo* find_monitor(std::span<const MonitorInfo> monitors, std::string_view reference) {
    // Each kind of reference is tried on all the screens before the next kind, so a matching
    // fingerprint on the last screen beats a matching name on the first. The pointer returned
    // leads into the caller's list.
    for (const auto member : {&MonitorInfo::fingerprint, &MonitorInfo::id, &MonitorInfo::name}) {
        const auto found = std::ranges::find(monitors, reference, member);
        if (found != monitors.end()) return &*found;
    }
    const auto changed = std::ranges::find_if(monitors, [&](const MonitorInfo& monitor) {
        return monitor.other_modes.contains(std::string(reference));
    });
    return changed == monitors.end() ? nullptr : &*changed;
}

// Needs at least one monitor, because the first is the last resort.
const MonitorInfo& monitor_to_show_on(std::span<const MonitorInfo> monitors, const OverlayConfig& overlay) {
    const std::string reference = overlay.monitor.value_or("");
    if (const MonitorInfo* own = find_monitor(monitors, reference)) return *own;
    const shell::Point position{overlay.x, overlay.y};
    const auto around = std::ranges::find_if(
        monitors, [&](const MonitorInfo& monitor) { return Area(monitor).holds(position); });
    // The position chooses the screen only for an overlay that names none. One whose named screen
    // is absent goes to the first screen, even if its position happens to lie on another.
    const bool stands_there = reference.empty() && position != not_placed && around != monitors.end();
    return stands_there ? *around : monitors.front();
}

int check_overlay_position(const OverlayCheck& check, std::string_view overlay_name, OverlayConfig& overlay) {
    // An overlay bound to no screen has nothing to be checked against and stays as it is.
    if (!overlay.monitor || overlay.monitor->empty()) return 0;
    const MonitorInfo* monitor = find_monitor(check.monitors, *overlay.monitor);
    if (!monitor) return stay_with_absent_monitor(check, overlay_name, overlay);
    const bool is_in_another_mode = monitor->other_modes.contains(*overlay.monitor);
    if (is_in_another_mode) return 0;  // the place is right once that comes back

    int fixes = 0;
    // The overlay was found by id or name. Both can change with the order of listing or the
    // driver, so the fingerprint takes their place.
    if (*overlay.monitor != monitor->fingerprint) {
        log_info("[{}] {} migrating monitor ref '{}' -> '{}'", check.tag, overlay_name, *overlay.monitor,
                 monitor->fingerprint);
        overlay.monitor = monitor->fingerprint;
        ++fixes;
    }
    const Area area(*monitor);
    const shell::Point position{overlay.x, overlay.y};
    // Counted apart from the new reference above, so one overlay can add two fixes. A place that
    // was never set comes back unchanged and adds none.
    if (const shell::Point visible = visible_position(position, area); visible != position) {
        log_info(
            "[{}] {} position clamped from ({:.0f}, {:.0f}) to ({:.0f}, {:.0f}) [monitor '{}' at "
            "({:.0f},{:.0f}) size {:.0f}x{:.0f}]",
            check.tag, overlay_name, position.x, position.y, visible.x, visible.y, monitor->name, area.left,
            area.top, area.width, area.height);
        overlay.x = visible.x;
        overlay.y = visible.y;
        ++fixes;
    }
    return fixes;
}

shell::Point window_position(std::span<const MonitorInfo> monitors, const OverlayConfig& overlay,
                             shell::Size size) {
    const MonitorInfo& monitor = monitor_to_show_on(monitors, overlay);
    const Area area(monitor);
    shell::Point position{overlay.x, overlay.y};
    // A remembered screen is either a mode of a present one or stood in for, so at most one of the
    // two maps carries the position over.
    for (const auto* screens : {&monitor.other_modes, &monitor.stands_in_for})
        if (const auto before = screens->find(overlay.monitor.value_or(""));
            before != screens->end() && position != not_placed)
            position = carried_over(position, Area(before->second), area, size);
    // Clamped after the carrying, against the screen that is really used, and without touching the
    // stored place.
    position = visible_position(position, area);
    if (position != not_placed) return position;
    // In the middle: a window 400 wide on a screen of 1920 at 0 starts at 760.
    return {area.left + (area.width - size.width) / 2, area.top + (area.height - size.height) / 2};
}

int validate_overlay_positions(const OverlayCheck& check, settings::OverlaysConfig& overlays) {
    int fixes = 0;
    // The rows and the configs are matched by index, so both must keep the same order, or the log
    // would name the wrong overlay.
    for (std::size_t i = 0; i < overlays.all.size(); ++i)
        fixes += check_overlay_position(check, settings::overlay_rows[i].key, overlays.all[i]);
    return fixes;
}

}
