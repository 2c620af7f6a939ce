#include "shell/operations/operations.h"

namespace shell {
namespace {

using Call = const OperationCall&;
using Answer = Result<std::string>;

// As a page describes a new one
struct NewIcon {
    std::string id, title, tooltip;
    std::optional<int> icon, menu;
    bool menu_on_left_click = true;
};
constexpr auto description(Of<NewIcon>) {
    using T = NewIcon;
    return record("TrayIcon", field<&T::id>(), field<&T::title>(), field<&T::tooltip>(), field<&T::icon>(),
                  field<&T::menu>(), field<&T::menu_on_left_click>());
}
struct IconToMake {
    NewIcon icon;
};
constexpr auto description(Of<IconToMake>) {
    return record("IconToMake", field<&IconToMake::icon>(required));
}
struct IconId {
    std::string id;
};
constexpr auto description(Of<IconId>) { return record("IconId", field<&IconId::id>(required)); }

Result<std::shared_ptr<PageTrayIcon>> find_icon(Call call, int number) {
    if (auto icon = call.window.objects().find<PageTrayIcon>(number)) return icon;
    return fail("There is no tray icon {}", number);
}

// What differs from before is shown at once.
Answer change(Call call, int number, const std::function<void(TrayLook&)>& change_look) {
    const auto icon = TRY(find_icon(call, number));
    change_look(icon->look);
    icon->icon->show(icon->look);
    return "null";
}

Answer create(Call call) {
    const NewIcon wanted = TRY(from_json<IconToMake>(call.arguments)).icon;
    const auto made = std::make_shared<PageTrayIcon>();
    made->id = wanted.id;
    made->look = {.title = wanted.title,
                  .tooltip = wanted.tooltip,
                  .icon = wanted.icon ? TRY(find_image(call, *wanted.icon)) : nullptr,
                  .menu = wanted.menu ? TRY(find_menu_entry(call, *wanted.menu)) : nullptr,
                  .menu_on_left_click = wanted.menu_on_left_click};
    made->icon = TrayIcon::create();
    const int number = call.window.objects().keep(made);
    made->look.clicked = [&shell = call.shell, window = call.window.label(), number] {
        shell.emit({"tray-clicked"}, to_json(number), window);
    };
    made->icon->show(made->look);
    return to_json(number);
}

// 0: none
Result<int> number_of_id(Call call) {
    const std::string id = TRY(from_json<IconId>(call.arguments)).id;
    const PageObjects& objects = call.window.objects();
    for (const auto& [number, object] : objects.all())
        if (const auto icon = objects.find<PageTrayIcon>(number); icon && icon->id == id) return number;
    return 0;
}

Answer get(Call call) {
    const int number = TRY(number_of_id(call));
    return number ? to_json(number) : "null";
}

Answer remove(Call call) {
    if (!call.window.objects().close(TRY(number_of_id(call)))) return fail("There is no such tray icon");
    return "null";
}

template <auto text>
Answer set_text(Call call) {
    const ObjectText given = TRY(from_json<ObjectText>(call.arguments));
    return change(call, given.object, [&](TrayLook& look) { look.*text = given.text; });
}
template <auto on>
Answer set_switch(Call call) {
    const ObjectSwitch given = TRY(from_json<ObjectSwitch>(call.arguments));
    return change(call, given.object, [&](TrayLook& look) { look.*on = given.on; });
}

Answer set_icon(Call call) {
    const auto [number, part] = TRY(from_json<ObjectPart>(call.arguments));
    const auto image = part ? TRY(find_image(call, *part)) : nullptr;
    return change(call, number, [&](TrayLook& look) { look.icon = image; });
}

Answer set_menu(Call call) {
    const auto [number, part] = TRY(from_json<ObjectPart>(call.arguments));
    const auto menu = part ? TRY(find_menu_entry(call, *part)) : nullptr;
    return change(call, number, [&](TrayLook& look) { look.menu = menu; });
}

}

std::span<const Operation> tray_operations() {
    static constexpr auto done = [](Call) -> Answer { return "null"; };
    static constexpr Operation operations[] = {
        {"tray.create", create},
        {"tray.get", get},
        {"tray.remove", remove},
        {"tray.set_icon", set_icon},
        {"tray.set_menu", set_menu},
        {"tray.set_title", set_text<&TrayLook::title>},
        {"tray.set_tooltip", set_text<&TrayLook::tooltip>},
        {"tray.set_visible", set_switch<&TrayLook::visible>},
        {"tray.set_menu_on_left_click", set_switch<&TrayLook::menu_on_left_click>},
        {"tray.set_icon_as_template", done},  // macOS colours such an icon itself
        {"tray.set_temp_folder", done},       // no icon goes through a file
    };
    return operations;
}

}
