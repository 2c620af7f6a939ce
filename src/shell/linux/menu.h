#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <gtk/gtk.h>

#include <optional>
#include <string>
#include <vector>

namespace shell {

// A line of a menu. A menu is one as well: the line that opens it where it stands in another.
struct MenuEntry {
    enum class Kind : std::uint8_t { item, check, separator, menu };

    Kind kind = Kind::item;
    std::string id;  // by which the page finds it again
    std::string text;
    std::string accelerator;  // "<Control>s"
    bool enabled = true;
    bool checked = false;
    std::optional<int> icon;  // an image of the page
    std::vector<int> items;   // of a menu
};
constexpr auto description(Of<MenuEntry::Kind>) {
    return enumeration("MenuEntryKind", "item", "check", "separator", "menu");
}
constexpr auto description(Of<MenuEntry>) {
    using E = MenuEntry;
    return record("MenuEntry", field<&E::kind>(), field<&E::id>(), field<&E::text>(),
                  field<&E::accelerator>(), field<&E::enabled>(), field<&E::checked>(), field<&E::icon>(),
                  field<&E::items>());
}

// The caller gets a reference of its own.
[[nodiscard]] GtkMenuItem* make_menu_entry(const MenuEntry& entry);

[[nodiscard]] std::string menu_text(GtkMenuItem* entry);
void set_menu_text(GtkMenuItem* entry, const std::string& text);
void set_menu_icon(GtkMenuItem* entry, GdkPixbuf* icon);  // null: none
// Works while the entry stands in the menu bar of that window. An empty one takes it away.
Result<> set_menu_accelerator(GtkMenuItem* entry, GtkWindow* window, const std::string& accelerator);

// What stands in a menu. Null: the entry opens none.
[[nodiscard]] GtkMenuShell* menu_lines(GtkMenuItem* menu);
[[nodiscard]] std::vector<GtkMenuItem*> menu_entries(GtkMenuItem* menu);
// Takes the entry out of the menu where it stood. Behind the last one: -1.
Result<> put_into_menu(GtkMenuItem* menu, GtkMenuItem* entry, int position);
void take_out_of_menu(GtkMenuItem* entry);

// Moves the lines of the menu into a bar at the top of the window, in place of the one that was there.
void show_as_menu_bar(GtkMenuItem* menu, GtkBox* column);

}
