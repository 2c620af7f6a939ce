#pragma once
#include <filesystem>
#include <optional>
#include <span>
#include <string>

namespace settings {

// Whether the user wants the web view that comes with the program instead of the system's. The environment's
// CORVEX_USE_BUNDLED_WEBVIEW2 decides, else the first of these files that exists: each a whole settings file
// of its own, that nobody writes.
[[nodiscard]] bool bundled_webview2_enabled(const std::optional<std::string>& environment,
                                            std::span<const std::filesystem::path> files);

}
