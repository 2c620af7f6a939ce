#include "base/text.h"
#include "shell/operations/operations.h"

#include <algorithm>
#include <array>

namespace shell {
namespace {

using Call = const OperationCall&;
using Answer = Result<std::string>;
using Kind = MenuEntry::Kind;
using Entry = std::shared_ptr<MenuEntry>;

// As a page describes a new one
struct NewEntry {
    Kind kind = Kind::item;
    std::string id, text, accelerator;
    bool enabled = true, checked = false;
    std::optional<int> icon;  // an image of the page
    std::vector<int> items;   // of a menu
};
constexpr auto description(Of<NewEntry>) {
    using E = NewEntry;
    return record("MenuEntry", field<&E::kind>(), field<&E::id>(), field<&E::text>(),
                  field<&E::accelerator>(), field<&E::enabled>(), field<&E::checked>(), field<&E::icon>(),
                  field<&E::items>());
}
struct EntryToMake {
    NewEntry entry;
};
constexpr auto description(Of<EntryToMake>) {
    return record("EntryToMake", field<&EntryToMake::entry>(required));
}
struct Place {
    int menu = 0, entry = 0, position = 0;
};
constexpr auto description(Of<Place>) {
    return record("Place", field<&Place::menu>(required), field<&Place::entry>(required),
                  field<&Place::position>());
}
struct Line {
    int menu = 0, position = 0;
};
constexpr auto description(Of<Line>) {
    return record("Line", field<&Line::menu>(required), field<&Line::position>(required));
}

Result<Entry> given_entry(Call call) {
    return find_menu_entry(call, TRY(from_json<ObjectNumber>(call.arguments)).object);
}
Result<Entry> given_menu(Call call) {
    Entry menu = TRY(given_entry(call));
    if (menu->kind != Kind::menu) return fail("This entry is no menu");
    return menu;
}
Result<Entry> check_entry(Call call, int number) {
    Entry entry = TRY(find_menu_entry(call, number));
    if (entry->kind != Kind::check) return fail("Entry {} has no check mark", number);
    return entry;
}

Answer changed(Call call) {
    for (Window* window : call.shell.windows()) window->refresh_menu_bar();
    return "null";
}

Result<> set_accelerator_of(MenuEntry& entry, const std::string& keys) {
    if (!keys.empty() && !is_accelerator(keys)) return fail("No accelerator: {}", keys);
    entry.accelerator = keys;
    return {};
}

Answer create(Call call) {
    const NewEntry wanted = TRY(from_json<EntryToMake>(call.arguments)).entry;
    const auto entry = std::make_shared<MenuEntry>();
    entry->kind = wanted.kind;
    entry->id = wanted.id;
    entry->text = wanted.text;
    entry->enabled = wanted.enabled;
    entry->checked = wanted.checked;
    if (wanted.icon) entry->icon = TRY(find_image(call, *wanted.icon));
    TRY(set_accelerator_of(*entry, wanted.accelerator));
    for (const int item : wanted.items) TRY(put_into_menu(*entry, TRY(find_menu_entry(call, item)), -1));
    const int number = call.window.objects().keep(entry);
    entry->chosen = [&shell = call.shell, window = call.window.label(), number] {
        shell.emit({"menu-chosen"}, to_json(number), window);
    };
    return to_json(number);
}

// What every desktop program has, in the desktop's own words.
Answer create_default(Call call) {
    struct Row {
        const char* text;
        EditCommand command;
    };
    constexpr std::array<Row, 4> edit_rows{{{"Cu_t", EditCommand::cut},
                                            {"_Copy", EditCommand::copy},
                                            {"_Paste", EditCommand::paste},
                                            {"Select _All", EditCommand::select_all}}};
    int last = 0;
    const auto make = [&](Kind kind, const char* text, std::function<void()> chosen) {
        auto entry = std::make_shared<MenuEntry>();
        entry->kind = kind;
        entry->text = replace_all(desktop_word(text), "_", "");
        entry->chosen = std::move(chosen);
        last = call.window.objects().keep(entry);
        return entry;
    };
    const Entry file = make(Kind::menu, "_File", nullptr), edit = make(Kind::menu, "_Edit", nullptr);
    TRY(put_into_menu(*file, make(Kind::item, "_Quit", [&shell = call.shell] { shell.settings().exit(); }),
                      -1));
    for (const Row& row : edit_rows)
        TRY(put_into_menu(*edit,
                          make(Kind::item, row.text,
                               [&window = call.window, command = row.command] { window.edit(command); }),
                          -1));
    const Entry menu = make(Kind::menu, "_File", nullptr);
    TRY(put_into_menu(*menu, file, -1));
    TRY(put_into_menu(*menu, edit, -1));
    return to_json(last);
}

Answer put(Call call, std::optional<int> position) {
    const Place place = TRY(from_json<Place>(call.arguments));
    TRY(put_into_menu(*TRY(find_menu_entry(call, place.menu)), TRY(find_menu_entry(call, place.entry)),
                      position.value_or(place.position)));
    return changed(call);
}

Answer remove(Call call) {
    const Place place = TRY(from_json<Place>(call.arguments));
    const Entry menu = TRY(find_menu_entry(call, place.menu)),
                entry = TRY(find_menu_entry(call, place.entry));
    if (entry->menu != menu.get()) return fail("Entry {} does not stand in menu {}", place.entry, place.menu);
    take_out_of_menu(*entry);
    return changed(call);
}

Answer remove_at(Call call) {
    const Line line = TRY(from_json<Line>(call.arguments));
    const Entry menu = TRY(find_menu_entry(call, line.menu));
    if (line.position < 0 || line.position >= std::ssize(menu->entries))
        return fail("Menu {} has {} entries", line.menu, menu->entries.size());
    const Entry entry = menu->entries[static_cast<std::size_t>(line.position)];
    take_out_of_menu(*entry);
    return changed(call);
}

Answer items(Call call) {
    std::vector<int> numbers;
    for (const Entry& entry : TRY(given_entry(call))->entries)
        numbers.push_back(call.window.objects().number_of(entry.get()));
    return to_json(numbers);
}

Answer get(Call call) {
    const auto [menu, id] = TRY(from_json<ObjectText>(call.arguments));
    for (const Entry& entry : TRY(find_menu_entry(call, menu))->entries)
        if (entry->id == id) return to_json(call.window.objects().number_of(entry.get()));
    return "null";
}

Answer popup(Call call) {
    const Entry menu = TRY(given_menu(call));
    if (!call.window.visible()) return fail("A menu pops up in a window that is shown");
    call.window.pop_up(*menu);
    return "null";
}

Answer show_bar(Call call, Window* window) {
    const Entry menu = TRY(given_menu(call));
    if (!window) return fail("There is no window for the menu bar");
    window->set_menu_bar(menu);
    return "null";
}

Answer set_text(Call call) {
    const auto [entry, text] = TRY(from_json<ObjectText>(call.arguments));
    TRY(find_menu_entry(call, entry))->text = text;
    return changed(call);
}

Answer set_accelerator(Call call) {
    const auto [entry, keys] = TRY(from_json<ObjectText>(call.arguments));
    TRY(set_accelerator_of(*TRY(find_menu_entry(call, entry)), keys));
    return changed(call);
}

Answer set_icon(Call call) {
    const auto [entry, icon] = TRY(from_json<ObjectPart>(call.arguments));
    TRY(find_menu_entry(call, entry))->icon = icon ? TRY(find_image(call, *icon)) : nullptr;
    return changed(call);
}

Answer set_enabled(Call call) {
    const auto [entry, on] = TRY(from_json<ObjectSwitch>(call.arguments));
    TRY(find_menu_entry(call, entry))->enabled = on;
    return changed(call);
}

Answer set_checked(Call call) {
    const auto [entry, on] = TRY(from_json<ObjectSwitch>(call.arguments));
    TRY(check_entry(call, entry))->checked = on;
    return changed(call);
}

Answer is_checked(Call call) {
    const int number = TRY(from_json<ObjectNumber>(call.arguments)).object;
    return to_json(TRY(check_entry(call, number))->checked);
}

}

Result<Entry> find_menu_entry(Call call, int number) {
    if (auto entry = call.window.objects().find<MenuEntry>(number)) return entry;
    return fail("There is no menu entry {}", number);
}

std::span<const Operation> menu_operations() {
    static constexpr auto only_on_macos = [](Call) -> Answer { return "null"; };
    static constexpr Operation operations[] = {
        {"menus.create", create},
        {"menus.create_default", create_default},
        {"menus.append", [](Call call) { return put(call, -1); }},
        {"menus.prepend", [](Call call) { return put(call, 0); }},
        {"menus.insert", [](Call call) { return put(call, std::nullopt); }},
        {"menus.remove", remove},
        {"menus.remove_at", remove_at},
        {"menus.items", items},
        {"menus.get", get},
        {"menus.popup", popup},
        {"menus.set_as_app_menu", [](Call call) { return show_bar(call, call.shell.find("main")); }},
        {"menus.set_as_window_menu", [](Call call) { return show_bar(call, &call.window); }},
        {"menus.set_as_macos_window_menu", only_on_macos},
        {"menus.set_as_macos_help_menu", only_on_macos},
        {"menus.text", [](Call call) -> Answer { return json_quoted(TRY(given_entry(call))->text); }},
        {"menus.set_text", set_text},
        {"menus.is_enabled", [](Call call) -> Answer { return to_json(TRY(given_entry(call))->enabled); }},
        {"menus.set_enabled", set_enabled},
        {"menus.set_accelerator", set_accelerator},
        {"menus.is_checked", is_checked},
        {"menus.set_checked", set_checked},
        {"menus.set_icon", set_icon},
    };
    return operations;
}

}
