#include "settings/bundled_webview.h"

#include "base/text.h"
#include "settings/settings_file.h"

namespace settings {

bool bundled_webview2_enabled(const std::optional<std::string>& environment,
                              std::span<const std::filesystem::path> files) {
    if (environment && is_utf8(*environment))
        return *environment == "1" || equal_ignoring_ascii_case(*environment, "true");
    std::error_code ignored;
    for (const std::filesystem::path& file : files) {
        if (!std::filesystem::exists(file, ignored)) continue;
        const auto config = read_config(file);
        return config && config->system.use_bundled_webview2;
    }
    return false;
}

}
