#include "shell/operations/operations.h"

namespace shell {
namespace {

using Call = const OperationCall&;
using Answer = Result<std::string>;

struct Switch {
    bool on = false;
};
constexpr auto description(Of<Switch>) { return record("Switch", field<&Switch::on>(required)); }

template <auto state>
Answer is(Call call) {
    return to_json(call.window.state().*state);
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

Answer toggle_maximise(Call call) {
    call.window.toggle_maximise();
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
    call.window.start_drag();
    return "null";
}

}

std::span<const Operation> window_operations() {
    static constexpr Operation operations[] = {
        {"windows.list", window_labels},
        {"windows.scale_factor", [](Call call) -> Answer { return to_json(call.window.scale_factor()); }},
        {"windows.inner_position", [](Call call) -> Answer { return to_json(call.window.inner_position()); }},
        {"windows.outer_position", [](Call call) -> Answer { return to_json(call.window.position()); }},
        {"windows.inner_size", [](Call call) -> Answer { return to_json(call.window.size()); }},
        {"windows.outer_size", [](Call call) -> Answer { return to_json(call.window.outer_size()); }},
        {"windows.title", [](Call call) -> Answer { return json_quoted(call.window.title()); }},
        {"windows.theme", [](Call) -> Answer { return desktop_is_dark() ? R"("dark")" : R"("light")"; }},
        {"windows.cursor_position", [](Call) -> Answer { return to_json(pointer_position()); }},
        {"windows.toggle_maximise", toggle_maximise},
        {"windows.is_fullscreen", is<&WindowState::fullscreen>},
        {"windows.is_minimised", is<&WindowState::minimised>},
        {"windows.is_always_on_top", is<&WindowState::always_on_top>},
        {"windows.is_maximised", is<&WindowState::maximised>},
        {"windows.is_focused", is<&WindowState::focused>},
        {"windows.is_decorated", is<&WindowState::decorated>},
        {"windows.is_resizable", is<&WindowState::resizable>},
        {"windows.is_maximisable", is<&WindowState::maximisable>},
        {"windows.is_minimisable", is<&WindowState::minimisable>},
        {"windows.is_closable", is<&WindowState::closable>},
        {"windows.is_visible", is<&WindowState::visible>},
        {"windows.is_enabled", is<&WindowState::enabled>},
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
