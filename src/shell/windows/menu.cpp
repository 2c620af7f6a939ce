#include "shell/windows/menu.h"

#include "base/numbers.h"
#include "base/text.h"
#include "shell/windows/image.h"

#include <algorithm>
#include <array>
#include <optional>

namespace shell {
namespace {

using Kind = MenuEntry::Kind;

struct Key {
    std::string_view name;
    unsigned code;
};
constexpr std::array<Key, 4> modifiers{
    {{"Control", VK_CONTROL}, {"Shift", VK_SHIFT}, {"Alt", VK_MENU}, {"Super", VK_LWIN}}};
constexpr std::array<Key, 15> named_keys{{{"BackSpace", VK_BACK},
                                          {"Delete", VK_DELETE},
                                          {"Down", VK_DOWN},
                                          {"End", VK_END},
                                          {"Escape", VK_ESCAPE},
                                          {"Home", VK_HOME},
                                          {"Insert", VK_INSERT},
                                          {"Left", VK_LEFT},
                                          {"Page_Down", VK_NEXT},
                                          {"Page_Up", VK_PRIOR},
                                          {"Return", VK_RETURN},
                                          {"Right", VK_RIGHT},
                                          {"Tab", VK_TAB},
                                          {"Up", VK_UP},
                                          {"space", VK_SPACE}}};

struct Accelerator {
    std::array<bool, modifiers.size()> held{};
    unsigned key = 0;
    std::string name;  // "Ctrl+Shift+S"
};

std::optional<unsigned> key_code(std::string_view name) {
    if (const auto found = std::ranges::find(named_keys, name, &Key::name); found != named_keys.end())
        return found->code;
    if (name.size() > 1 && name[0] == 'F')
        if (const auto number = number_from<unsigned>(name.substr(1));
            number && *number >= 1 && *number <= 24)
            return VK_F1 + *number - 1;
    if (name.size() != 1) return std::nullopt;
    const SHORT code = VkKeyScanW(static_cast<wchar_t>(name[0]));
    return code == -1 ? std::nullopt : std::optional(static_cast<unsigned>(code) & 0xFF);
}

// "<Control><Shift>s"
std::optional<Accelerator> accelerator(std::string_view keys) {
    Accelerator found;
    while (keys.starts_with('<')) {
        const std::size_t end = keys.find('>');
        const auto modifier =
            std::ranges::find(modifiers, keys.substr(1, end == keys.npos ? end : end - 1), &Key::name);
        if (modifier == modifiers.end()) return std::nullopt;
        found.held.at(static_cast<std::size_t>(modifier - modifiers.begin())) = true;
        found.name += modifier->name == "Control" ? "Ctrl+" : fmt::format("{}+", modifier->name);
        keys.remove_prefix(end + 1);
    }
    const auto key = key_code(keys);
    if (!key) return std::nullopt;
    found.key = *key;
    if (keys.size() == 1 && keys[0] >= 'a' && keys[0] <= 'z')
        found.name += static_cast<char>(*key);  // of a letter it is the capital
    else
        found.name += keys;
    return found;
}

}

bool is_accelerator(const std::string& keys) { return accelerator(keys).has_value(); }

std::string desktop_word(const char* english) { return english; }  // Windows lends nobody its own

DrawnMenu::DrawnMenu(const MenuEntry& menu, Kind kind)
    : handle_(kind == Kind::bar ? CreateMenu() : CreatePopupMenu()) {
    fill(handle_, menu);
}

DrawnMenu::~DrawnMenu() {
    DestroyMenu(handle_);  // with those inside
    for (const HBITMAP icon : icons_) DeleteObject(icon);
}

void DrawnMenu::fill(HMENU menu, const MenuEntry& with) {
    for (const auto& entry : with.entries) {
        entries_.push_back(entry);
        const auto keys = accelerator(entry->accelerator);
        std::wstring text = platform::wide(keys ? entry->text + "\t" + keys->name : entry->text);
        MENUITEMINFOW line{};
        line.cbSize = sizeof line;
        line.fMask = MIIM_FTYPE | MIIM_ID | MIIM_STATE | MIIM_STRING;
        line.wID = static_cast<UINT>(entries_.size());
        line.dwTypeData = text.data();
        line.fState =
            (entry->enabled ? MFS_ENABLED : MFS_DISABLED) | (entry->checked ? MFS_CHECKED : MFS_UNCHECKED);
        if (entry->kind == MenuEntry::Kind::separator) {
            line.fMask = MIIM_FTYPE;
            line.fType = MFT_SEPARATOR;
        }
        if (entry->kind == MenuEntry::Kind::menu) {
            line.fMask |= MIIM_SUBMENU;
            line.hSubMenu = CreatePopupMenu();
            fill(line.hSubMenu, *entry);
        }
        if (entry->icon) {
            line.fMask |= MIIM_BITMAP;
            line.hbmpItem = icons_.emplace_back(
                bitmap(*entry->icon, GetSystemMetrics(SM_CXSMICON), GetSystemMetrics(SM_CYSMICON)));
        }
        InsertMenuItemW(menu, static_cast<UINT>(-1), TRUE, &line);
    }
}

void DrawnMenu::pop_up(HWND owner) {
    POINT pointer{};
    GetCursorPos(&pointer);
    SetForegroundWindow(owner);  // otherwise a click elsewhere would leave it open
    const int chosen =
        TrackPopupMenu(handle_, TPM_RETURNCMD | TPM_NONOTIFY, pointer.x, pointer.y, 0, owner, nullptr);
    if (chosen > 0) choose(static_cast<std::size_t>(chosen));
}

void DrawnMenu::choose(std::size_t number) {
    if (number == 0 || number > entries_.size()) return;
    if (const auto entry = entries_[number - 1].lock()) shell::choose(*entry);
}

bool DrawnMenu::press(unsigned key) {
    for (const auto& drawn : entries_) {
        const auto entry = drawn.lock();
        const auto wanted = entry && entry->enabled ? accelerator(entry->accelerator) : std::nullopt;
        if (!wanted || wanted->key != key) continue;
        bool same = true;
        for (std::size_t i = 0; i < modifiers.size(); ++i)
            same &= (GetKeyState(static_cast<int>(modifiers.at(i).code)) < 0) == wanted->held.at(i);
        if (!same) continue;
        shell::choose(*entry);
        return true;
    }
    return false;
}

}
