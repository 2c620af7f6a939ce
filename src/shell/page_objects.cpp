#include "shell/page_objects.h"

namespace shell {

int PageObjects::keep(Object object) {
    objects_[++last_] = std::move(object);
    return last_;
}

int PageObjects::number_of(const MenuEntry* entry) const {
    for (const auto& [number, object] : objects_)
        if (const auto* menu = std::get_if<std::shared_ptr<MenuEntry>>(&object); menu && menu->get() == entry)
            return number;
    return 0;
}

}
