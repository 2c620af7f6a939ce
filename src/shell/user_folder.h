#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace shell {

// Where the user keeps what: "home", "data", "config", "cache", "temp", "documents", "downloads", "pictures",
// "desktop". None: the system has no such folder.
[[nodiscard]] std::optional<std::string> user_folder(std::string_view name);

}
