#include "app/entry.h"

#include "app/app_context.h"
#include "app/build_settings.h"
#include "base/text.h"
#include "platform/desktop_entry.h"
#include "platform/environment.h"
#include "platform/folders.h"
#include "settings/bundled_webview.h"
#include "shell/message_box.h"

#include <cstdlib>
#include <vector>

namespace app {

namespace fs = std::filesystem;
using names::Edition;

namespace {

// With one for both, the taskbar would start the coach from a broadcast's pinned window. What `identifier`
// also names, the web view's data and the lock by which only one of the two runs, they do share.
std::string taskbar_identifier(Edition edition) {
    return std::string(identifier) + (edition == Edition::broadcast ? ".Broadcast" : "");
}

}

void mark_menu_entries() {
    for (const Edition edition : {Edition::coaching, Edition::broadcast}) {
        const std::string own = taskbar_identifier(edition);
        const auto marked = platform::installed_entry(std::string(product_name),
                                                      std::string(names::display_name(edition)), own)
                                .and_then([&](const fs::path& entry) {
                                    return platform::set_window_class(entry, platform::program_file(), own);
                                });
        if (!marked)
            fmt::print(stderr, "[STARTUP] Shortcut AppUserModelID not set: {}\n", marked.error().text);
    }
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

void join_menu_entry(Edition edition) {
    if (const auto joined = platform::identify_process(taskbar_identifier(edition)); !joined)
        fmt::print(stderr, "[STARTUP] Failed to set AppUserModelID: {}\n", joined.error().text);
}

void choose_web_view() {
    constexpr const char* folder_of_web_view = "WEBVIEW2_BROWSER_EXECUTABLE_FOLDER";
    const char* own_choice = std::getenv(folder_of_web_view);
    if (own_choice && is_utf8(own_choice)) return;
    const char* environment = std::getenv("CORVEX_USE_BUNDLED_WEBVIEW2");
    const fs::path beside = platform::program_file().parent_path();
    std::vector<fs::path> files;
    if (const auto data = platform::local_data_folder()) files.push_back(*data / identifier / "config.toml");
    files.push_back(beside / "config.toml");
    if (!settings::bundled_webview2_enabled(
            environment ? std::optional<std::string>(environment) : std::nullopt, files))
        return;
    std::error_code ignored;
    for (const fs::path& folder : {beside / "resources" / "webview2", beside / "webview2"})
        if (fs::exists(folder / "msedgewebview2.exe", ignored)) {
            platform::set_environment(folder_of_web_view, folder.string());
            return fmt::print(stderr, "[WEBVIEW2] Using bundled Fixed Version runtime from: {}\n",
                              folder.string());
        }
    fmt::print(stderr,
               "[WEBVIEW2] Warning: Bundled WebView2 enabled but runtime not found. Falling back to "
               "system Evergreen.\n");
}

}
