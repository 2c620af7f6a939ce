/*
 * Decides which operations of the shell a page may call, by the name of its window. may_call turns
 * the window's name into a group bit, finds the operation in a sorted table and tests the bit
 * against the grant. Whatever is unknown is refused: a window outside both groups has no bit, and
 * an operation outside the table has no grant. A new operation therefore stays closed until it
 * gets a row here.
 */
#include "app/permissions.h"

#include "settings/sections/overlays.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace app {
namespace {

// Bits, so that one mask can name both groups: 1 | 2 gives 3, which overlaps with either.
enum Windows : std::uint8_t { main_only = 1, overlays_only = 2, all = main_only | overlays_only };

struct Grant {
    std::string_view operation;
    Windows to;
};
// Must stay sorted by operation, byte by byte, as may_call searches it by halves; a row out of
// place can hide itself or others. The size must match the rows: spare ones would be empty names
// at the end and break the order.
constexpr std::array<Grant, 102> grants{{
    {"app.identifier", all},
    {"app.listen", all},
    {"app.name", all},
    {"app.package_kind", all},
    {"app.shell_version", all},
    {"app.unlisten", all},
    {"app.version", all},
    {"deep_link.current", main_only},
    {"events.emit", all},
    {"events.emit_to", all},
    {"events.listen", all},
    {"events.unlisten", all},
    {"images.create", all},
    {"images.from_bytes", all},
    {"images.from_path", all},
    {"images.rgba", all},
    {"images.size", all},
    {"menus.append", all},
    {"menus.create", all},
    {"menus.create_default", all},
    {"menus.get", all},
    {"menus.insert", all},
    {"menus.is_checked", all},
    {"menus.is_enabled", all},
    {"menus.items", all},
    {"menus.popup", all},
    {"menus.prepend", all},
    {"menus.remove", all},
    {"menus.remove_at", all},
    {"menus.set_accelerator", all},
    {"menus.set_as_app_menu", all},
    {"menus.set_as_macos_help_menu", all},
    {"menus.set_as_macos_window_menu", all},
    {"menus.set_as_window_menu", all},
    {"menus.set_checked", all},
    {"menus.set_enabled", all},
    {"menus.set_icon", all},
    {"menus.set_text", all},
    {"menus.text", all},
    {"opener.open_url", main_only},
    {"opener.reveal", main_only},
    {"paths.basename", all},
    {"paths.directory", all},
    {"paths.dirname", all},
    {"paths.extname", all},
    {"paths.is_absolute", all},
    {"paths.join", all},
    {"paths.normalise", all},
    {"paths.resolve", all},
    {"process.exit", main_only},
    {"process.restart", main_only},
    {"resources.close", all},
    {"tray.create", all},
    {"tray.get", all},
    {"tray.remove", all},
    {"tray.set_icon", all},
    {"tray.set_icon_as_template", all},
    {"tray.set_menu", all},
    {"tray.set_menu_on_left_click", all},
    {"tray.set_temp_folder", all},
    {"tray.set_title", all},
    {"tray.set_tooltip", all},
    {"tray.set_visible", all},
    {"updater.check", main_only},
    {"updater.download", main_only},
    {"updater.download_and_install", main_only},
    {"updater.install", main_only},
    {"webviews.list", all},
    {"webviews.position", all},
    {"webviews.set_zoom", all},
    {"webviews.size", all},
    {"webviews.toggle_developer_tools", all},
    {"windows.all_monitors", all},
    {"windows.current_monitor", all},
    {"windows.cursor_position", all},
    {"windows.inner_position", all},
    {"windows.inner_size", all},
    {"windows.is_always_on_top", all},
    {"windows.is_closable", all},
    {"windows.is_decorated", all},
    {"windows.is_enabled", all},
    {"windows.is_focused", all},
    {"windows.is_fullscreen", all},
    {"windows.is_maximisable", all},
    {"windows.is_maximised", all},
    {"windows.is_minimisable", all},
    {"windows.is_minimised", all},
    {"windows.is_resizable", all},
    {"windows.is_visible", all},
    {"windows.list", all},
    {"windows.monitor_at_point", all},
    {"windows.outer_position", all},
    {"windows.outer_size", all},
    {"windows.primary_monitor", all},
    {"windows.scale_factor", all},
    {"windows.set_click_through", overlays_only},
    {"windows.set_position", overlays_only},
    {"windows.set_size", overlays_only},
    {"windows.start_drag", overlays_only},
    {"windows.theme", all},
    {"windows.title", all},
    {"windows.toggle_maximise", all},
}};

// "overlay-fuel". One overlay's window is written otherwise than its settings.
bool is_overlay_window(std::string_view window) {
    // The settings' key has an underscore here and the window a hyphen, so the window's spelling
    // is accepted outright and the key's spelling is refused below.
    if (window == "layout-editor" || window == "overlay-pit-weather") return true;
    // The prefix has 8 characters, so "overlay-fuel" leaves "fuel", which must equal the key of a
    // row exactly.
    return window.starts_with("overlay-") && window != "overlay-pit_weather"
           && std::ranges::count(settings::overlay_rows, window.substr(8), &settings::OverlayRow::key) > 0;
}

}

bool may_call(std::string_view operation, std::string_view window) {
    // windows.set_position has mask 2: the main window brings 1, and 2 & 1 is 0, so it is refused,
    // while an overlay brings 2 and passes.
    const unsigned group = window == "main" ? main_only : is_overlay_window(window) ? overlays_only : 0;
    // lower_bound gives the first row not below the name, which for an unknown operation is its
    // neighbour or the end; hence both tests before the mask counts.
    const auto grant = std::ranges::lower_bound(grants, operation, {}, &Grant::operation);
    return grant != grants.end() && grant->operation == operation && (grant->to & group) != 0;
}

}
