/*
 * Deals with two special arguments and the processor check before app::run takes over and supplies
 * the exit code. The menu flag counts anywhere after the program name and ends the program at
 * once.
 */
#include "app/edition.h"
#include "app/entry.h"
#include "app/startup.h"
#include "platform/standard_output.h"
#include "platform/vulkan_devices.h"

#include <algorithm>
#include <string_view>

int main(int count, char** all) {
    platform::have_standard_output();
    const app::Arguments arguments(all, static_cast<std::size_t>(count));
    if (std::ranges::count(arguments.subspan(1), std::string_view("--set-shortcut-aumid"))) {
        app::mark_menu_entries();
        return 0;
    }
    // The count includes the program name, so this flag must stand alone.
    if (count == 2 && arguments[1] == platform::list_vulkan_devices_argument)
        platform::list_vulkan_devices_for_parent();
    // Nothing up to here may use such instructions, the libraries that are loaded with the program included.
    if (!__builtin_cpu_supports("avx2")) {
        app::show_cpu_not_supported();
        return 1;
    }
    app::choose_edition(arguments.subspan(1));
    app::join_menu_entry(app::edition_from_environment());
    app::choose_web_view();
    return app::run(arguments);
}
