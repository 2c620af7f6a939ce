#pragma once
#include "base/record/describe.h"
#include "base/result.h"
#include "shell/image.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace shell {

// A line of a menu. A menu is one as well: the line that opens it where it stands in another. The system
// draws them anew whenever a menu is shown, and a menu bar whenever something in it has changed.
struct MenuEntry {
    enum class Kind : std::uint8_t { item, check, separator, menu };

    Kind kind = Kind::item;
    std::string id;  // by which the page finds it again
    std::string text;
    std::string accelerator;  // "<Control>s"
    bool enabled = true;
    bool checked = false;
    std::shared_ptr<const Image> icon;
    std::function<void()> chosen;  // by the user

    std::vector<std::shared_ptr<MenuEntry>> entries;
    MenuEntry* menu = nullptr;  // in which it stands

    MenuEntry() = default;
    ~MenuEntry();
    MenuEntry(const MenuEntry&) = delete;
    MenuEntry& operator=(const MenuEntry&) = delete;
};
constexpr auto description(Of<MenuEntry::Kind>) {
    return enumeration("MenuEntryKind", "item", "check", "separator", "menu");
}

// Takes the entry out of the menu where it stood. Behind the last one: -1.
Result<> put_into_menu(MenuEntry& menu, const std::shared_ptr<MenuEntry>& entry, int position);
void take_out_of_menu(MenuEntry& entry);
// What a click on it does
void choose(MenuEntry& entry);

// The system's part
[[nodiscard]] bool is_accelerator(const std::string& keys);
[[nodiscard]] std::string desktop_word(const char* english);  // "Select _All" in the desktop's own language

}
