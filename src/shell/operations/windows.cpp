#include "shell/operations/operations.h"

#include <gtk/gtk.h>

namespace shell {
namespace {

using Call = const OperationCall&;
using Answer = Result<std::string>;

struct Switch {
    bool on = false;
};
constexpr auto description(Of<Switch>) { return record("Switch", field<&Switch::on>(required)); }

GdkWindow* surface(Call call) { return gtk_widget_get_window(GTK_WIDGET(call.window.frame())); }
bool in_state(Call call, int state) {
    GdkWindow* window = surface(call);
    return window && (gdk_window_get_state(window) & static_cast<unsigned>(state)) != 0;
}
template <int state>
Answer has_state(Call call) {
    return to_json(in_state(call, state));
}
template <gboolean (*ask)(GtkWindow*)>
Answer is(Call call) {
    return to_json(ask(call.window.frame()) != FALSE);
}
template <gboolean (*ask)(GtkWidget*)>
Answer is_widget(Call call) {
    return to_json(ask(GTK_WIDGET(call.window.frame())) != FALSE);
}

Point pointer_position() {
    gint x = 0, y = 0;
    gdk_device_get_position(gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())),
                            nullptr, &x, &y);
    return {double(x), double(y)};
}

Answer current_monitor(Call call) {
    const Point corner = call.window.position();
    const Size size = call.window.size();
    return to_json(monitor_at({corner.x + size.width / 2, corner.y + size.height / 2}));
}

Answer primary_monitor(Call) {
    const std::vector<Monitor> all = monitors();
    return all.empty() ? "null" : to_json(all.front());
}

Answer outer_size(Call call) {
    GdkWindow* window = surface(call);
    if (!window) return to_json(call.window.size());
    GdkRectangle frame;
    gdk_window_get_frame_extents(window, &frame);
    return to_json(Size{double(frame.width), double(frame.height)});
}

Answer inner_position(Call call) {
    GdkWindow* window = surface(call);
    if (!window) return to_json(call.window.position());
    gint x = 0, y = 0;
    gdk_window_get_origin(window, &x, &y);
    return to_json(Point{double(x), double(y)});
}

Answer theme(Call call) {
    gboolean dark = FALSE;
    g_object_get(gtk_widget_get_settings(GTK_WIDGET(call.window.frame())),
                 "gtk-application-prefer-dark-theme", &dark, nullptr);
    return dark ? R"("dark")" : R"("light")";
}

Answer toggle_maximise(Call call) {
    GtkWindow* frame = call.window.frame();
    gtk_window_is_maximized(frame) ? gtk_window_unmaximize(frame) : gtk_window_maximize(frame);
    return "null";
}

Answer set_position(Call call) {
    call.window.move_to(TRY(from_json<Point>(call.arguments)));
    return "null";
}

Answer set_size(Call call) {
    const Size size = TRY(from_json<Size>(call.arguments));
    if (!(size.width >= 1 && size.height >= 1)) return fail("A window is at least one point wide and high");
    call.window.resize(size);
    return "null";
}

Answer set_click_through(Call call) {
    call.window.let_clicks_through(TRY(from_json<Switch>(call.arguments)).on);
    return "null";
}

Answer start_drag(Call call) {
    const Point pointer = pointer_position();
    gtk_window_begin_move_drag(call.window.frame(), GDK_BUTTON_PRIMARY, int(pointer.x), int(pointer.y),
                               GDK_CURRENT_TIME);
    return "null";
}

}

std::span<const Operation> window_operations() {
    static constexpr Operation operations[] = {
        {"windows.list", window_labels},
        {"windows.scale_factor",
         [](Call call) -> Answer {
             return to_json(double(gtk_widget_get_scale_factor(GTK_WIDGET(call.window.frame()))));
         }},
        {"windows.inner_position", inner_position},
        {"windows.outer_position", [](Call call) -> Answer { return to_json(call.window.position()); }},
        {"windows.inner_size", [](Call call) -> Answer { return to_json(call.window.size()); }},
        {"windows.outer_size", outer_size},
        {"windows.title",
         [](Call call) -> Answer { return json_quoted(gtk_window_get_title(call.window.frame())); }},
        {"windows.theme", theme},
        {"windows.cursor_position", [](Call) -> Answer { return to_json(pointer_position()); }},
        {"windows.toggle_maximise", toggle_maximise},
        {"windows.is_fullscreen", has_state<GDK_WINDOW_STATE_FULLSCREEN>},
        {"windows.is_minimised", has_state<GDK_WINDOW_STATE_ICONIFIED>},
        {"windows.is_always_on_top", has_state<GDK_WINDOW_STATE_ABOVE>},
        {"windows.is_maximised", is<gtk_window_is_maximized>},
        {"windows.is_focused", is<gtk_window_is_active>},
        {"windows.is_decorated", is<gtk_window_get_decorated>},
        {"windows.is_resizable", is<gtk_window_get_resizable>},
        {"windows.is_maximisable", is<gtk_window_get_resizable>},
        {"windows.is_minimisable", is<gtk_window_get_decorated>},
        {"windows.is_closable", is<gtk_window_get_deletable>},
        {"windows.is_visible", is_widget<gtk_widget_get_visible>},
        {"windows.is_enabled", is_widget<gtk_widget_get_sensitive>},
        {"windows.current_monitor", current_monitor},
        {"windows.primary_monitor", primary_monitor},
        {"windows.monitor_at_point",
         [](Call call) -> Answer { return to_json(monitor_at(TRY(from_json<Point>(call.arguments)))); }},
        {"windows.all_monitors", [](Call) -> Answer { return to_json(monitors()); }},
        {"windows.set_position", set_position},
        {"windows.set_size", set_size},
        {"windows.set_click_through", set_click_through},
        {"windows.start_drag", start_drag},
    };
    return operations;
}

}
