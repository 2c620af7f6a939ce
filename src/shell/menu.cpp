#include "shell/menu.h"

#include <algorithm>

namespace shell {

MenuEntry::~MenuEntry() {
    for (const auto& entry : entries) entry->menu = nullptr;  // the page may still want them
}

Result<> put_into_menu(MenuEntry& menu, const std::shared_ptr<MenuEntry>& entry, int position) {
    if (menu.kind != MenuEntry::Kind::menu) return fail("This entry is no menu");
    for (const MenuEntry* around = &menu; around; around = around->menu)
        if (around == entry.get()) return fail("A menu cannot stand in itself");
    take_out_of_menu(*entry);
    const auto count = std::ssize(menu.entries);
    menu.entries.insert(menu.entries.begin() + (position < 0 || position > count ? count : position), entry);
    entry->menu = &menu;
    return {};
}

void take_out_of_menu(MenuEntry& entry) {
    MenuEntry* menu = std::exchange(entry.menu, nullptr);
    if (menu) std::erase_if(menu->entries, [&](const auto& each) { return each.get() == &entry; });
}

void choose(MenuEntry& entry) {
    if (entry.kind == MenuEntry::Kind::check) entry.checked = !entry.checked;
    if (entry.chosen) entry.chosen();
}

}
