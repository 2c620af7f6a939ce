#include "app/entry.h"

#include "app/app_context.h"
#include "app/build_settings.h"
#include "platform/desktop_entry.h"
#include "platform/folders.h"
#include "shell/message_box.h"

namespace app {

void mark_menu_entry() {
    const auto marked =
        platform::installed_entry(fmt::format("{}.desktop", identifier))
            .and_then([](const std::filesystem::path& entry) {
                return platform::set_window_class(entry, platform::program_file(), std::string(identifier));
            });
    if (!marked) fmt::print(stderr, "[STARTUP] Shortcut AppUserModelID not set: {}\n", marked.error().text);
}

void show_cpu_not_supported() {
    shell::show_error_box(
        fmt::format("{} - CPU not supported", product_name),
        fmt::format("Your CPU does not support AVX2 instructions, which {} requires for AI coaching, voice "
                    "synthesis, and voice commands.\n\n"
                    "Minimum CPU requirements:\n"
                    "- Intel Core 4th generation (Haswell, 2013) or newer\n"
                    "- AMD Ryzen series, or AMD FX-9590 or newer\n\n"
                    "The app will now close. Please contact {} if you have questions.",
                    product_name, build_settings::support_address));
}

}
