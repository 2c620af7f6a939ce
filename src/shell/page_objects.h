#pragma once
#include "shell/image.h"
#include "shell/menu.h"
#include "shell/tray_icon.h"

#include <map>
#include <memory>
#include <string>
#include <variant>

namespace shell {

struct PageTrayIcon {
    std::string id;  // by which the page finds it again
    TrayLook look;
    std::unique_ptr<TrayIcon> icon;
};

// The images, menus and tray icons that a page has made. It knows them by number, until it closes them or
// goes.
class PageObjects {
public:
    using Object =
        std::variant<std::shared_ptr<const Image>, std::shared_ptr<MenuEntry>, std::shared_ptr<PageTrayIcon>>;

    int keep(Object object);
    template <class T>
    [[nodiscard]] std::shared_ptr<T> find(int number) const {  // null: there is none
        const auto found = objects_.find(number);
        const auto* kept =
            found == objects_.end() ? nullptr : std::get_if<std::shared_ptr<T>>(&found->second);
        return kept ? *kept : nullptr;
    }
    [[nodiscard]] int number_of(const MenuEntry* entry) const;  // 0: none
    [[nodiscard]] const std::map<int, Object>& all() const { return objects_; }
    bool close(int number) { return objects_.erase(number) > 0; }
    void close_all() { objects_.clear(); }

private:
    std::map<int, Object> objects_;
    int last_ = 0;
};

}
