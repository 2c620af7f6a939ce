#include "commands/all.h"
#include "overlays/events.h"
#include "overlays/layouts.h"

namespace commands {
namespace {

using overlays::Layouts;

struct OfOverlay {
    std::string name;
};
constexpr auto description(Of<OfOverlay>) {
    return record("OfOverlay", field<&OfOverlay::name>("overlayName"));
}

struct OverlaySwitch {
    std::string name;
    bool enabled = false;
};
constexpr auto description(Of<OverlaySwitch>) {
    return record("OverlaySwitch", field<&OverlaySwitch::name>("overlayName"),
                  field<&OverlaySwitch::enabled>());
}

// The monitor follows from the place.
struct OverlayPlace {
    std::string name;
    double x = 0, y = 0;
};
constexpr auto description(Of<OverlayPlace>) {
    using R = OverlayPlace;
    return record("OverlayPlace", field<&R::name>("overlayName"), field<&R::x>(), field<&R::y>());
}

struct OverlayOpacity {
    std::string name;
    double opacity = 100;
};
constexpr auto description(Of<OverlayOpacity>) {
    return record("OverlayOpacity", field<&OverlayOpacity::name>("overlayName"),
                  field<&OverlayOpacity::opacity>());
}

struct OverlayScale {
    std::string name;
    double scale = 1;
};
constexpr auto description(Of<OverlayScale>) {
    return record("OverlayScale", field<&OverlayScale::name>("overlayName"), field<&OverlayScale::scale>());
}

struct OverlayButton {
    std::string name;
    settings::PttButtonBinding button = settings::NoButton{};
};
constexpr auto description(Of<OverlayButton>) {
    return record("OverlayButton", field<&OverlayButton::name>("overlayName"),
                  field<&OverlayButton::button>());
}

struct OfLayout {
    std::string game;
    Layouts::Session session;
};
constexpr auto description(Of<OfLayout>) {
    return record("OfLayout", field<&OfLayout::game>("gameId"), field<&OfLayout::session>("sessionType"));
}

struct Positioning {
    bool enabled = false;
};
constexpr auto description(Of<Positioning>) { return record("Positioning", field<&Positioning::enabled>()); }

struct Drawing {
    bool anything = false;
};
constexpr auto description(Of<Drawing>) { return record("Drawing", field<&Drawing::anything>()); }

void add_one_overlay(Commands& commands) {
    commands.add<OverlaySwitch>(In::settings, "set_overlay_enabled",
                                [](const OverlaySwitch& asked, Layouts& layouts) {
                                    return layouts.set_enabled(asked.name, asked.enabled);
                                });
    commands.add<OverlayPlace>(In::settings, "update_overlay_position",
                               [](const OverlayPlace& asked, Layouts& layouts) {
                                   return layouts.set_position(asked.name, {asked.x, asked.y});
                               });
    commands.add<OverlayOpacity>(In::settings, "update_overlay_opacity",
                                 [](const OverlayOpacity& asked, Layouts& layouts) {
                                     return layouts.set_opacity(asked.name, asked.opacity);
                                 });
    commands.add<OverlayScale>(
        In::settings, "update_overlay_scale",
        [](const OverlayScale& asked, Layouts& layouts, const Emit& pages) -> Result<> {
            const double scale = TRY(layouts.set_scale(asked.name, asked.scale));
            overlays::scale_updated.emit(pages, {asked.name, scale});
            return {};
        });
    commands.add<OverlayButton>(In::settings, "set_overlay_hotkey",
                                [](const OverlayButton& asked, Layouts& layouts) {
                                    return layouts.set_hotkey(asked.name, asked.button);
                                });
    commands.add<OfOverlay>(In::settings, "clear_overlay_hotkey",
                            [](const OfOverlay& asked, Layouts& layouts) {
                                return layouts.set_hotkey(asked.name, std::nullopt);
                            });
    commands.add(In::order, "get_overlay_hotkeys",
                 [](settings::SettingsStore& store) { return store.get()->ui.overlay_hotkeys; });
}

}

void add_overlays(Commands& commands) {
    add_one_overlay(commands);
    commands.add<OfLayout>(In::settings, "set_overlay_layout", [](const OfLayout& asked, Layouts& layouts) {
        return layouts.choose(asked.game, asked.session);
    });
    commands.add<OfLayout>(In::settings, "clear_overlay_layout", [](const OfLayout& asked, Layouts& layouts) {
        return layouts.clear(asked.game, asked.session);
    });
    commands.add<Positioning>(In::settings, "set_always_display_overlays",
                              [](const Positioning& asked, Layouts& layouts) {
                                  return layouts.apply_always_display_overlays(asked.enabled);
                              });
    commands.add(In::order, "get_layout_editor_state",
                 [](Layouts& layouts) { return layouts.editor_state(); });
    commands.add(In::order, "get_overlay_look",
                 [](AskingWindow window, Layouts& layouts) { return layouts.look(window.label); });
    commands.add(In::order, "restore_overlay_windows",
                 [](overlays::WindowManager& windows) { windows.hide_by_hotkey(false); });
    commands.add(In::order, "overlay_heartbeat", [](AskingWindow window, overlays::WindowManager& windows) {
        windows.page_answered(std::string(window.label));
    });
    commands.add<Drawing>(In::order, "overlay_draws",
                          [](const Drawing& asked, AskingWindow window, overlays::WindowManager& windows) {
                              if (const auto* overlay = overlays::overlay_in_window(window.label))
                                  windows.page_draws(*overlay, asked.anything);
                          });
}

}
