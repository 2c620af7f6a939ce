#include "app/entry.h"

#include "app/app_context.h"
#include "app/build_settings.h"
#include "base/text.h"
#include "platform/desktop_entry.h"
#include "platform/folders.h"
#include "settings/bundled_webview.h"
#include "shell/message_box.h"

#include <cstdlib>
#include <vector>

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

void explain_web_view() {
    const char* own_choice = std::getenv("WEBVIEW2_BROWSER_EXECUTABLE_FOLDER");
    if (own_choice && is_utf8(own_choice)) return;
    const char* environment = std::getenv("CORVEX_USE_BUNDLED_WEBVIEW2");
    std::vector<std::string> files;
    if (const auto data = platform::local_data_folder()) files.push_back(*data / identifier / "config.toml");
    files.push_back(platform::program_file().parent_path() / "config.toml");
    if (settings::bundled_webview2_enabled(
            environment ? std::optional<std::string>(environment) : std::nullopt, files))
        fmt::print(stderr,
                   "[WEBVIEW2] Warning: Bundled WebView2 enabled but runtime not found. Falling back to "
                   "system Evergreen.\n");
}

}
