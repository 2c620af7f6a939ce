#include "shell/operations/operations.h"

#include <algorithm>

namespace shell {

const Operation* find_operation(std::string_view name) {
    for (const auto area :
         {app_operations, event_operations, image_operations, menu_operations, opener_operations,
          path_operations, tray_operations, webview_operations, window_operations}) {
        const std::span<const Operation> operations = area();
        const auto found = std::ranges::find(operations, name, &Operation::name);
        if (found != operations.end()) return &*found;
    }
    return nullptr;
}

}
