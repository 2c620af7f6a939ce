#pragma once
#include "base/result.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// Which of the maker's packages this system takes: "linux" is an archive of the program's folder, "windows"
// the installer.
extern const std::string_view update_package;

// Whether the program in this folder can be updated from within. On Linux the user must be allowed to change
// the folder; on Windows it must be the installed program.
[[nodiscard]] bool can_update(const std::filesystem::path& folder);

// The newer version runs from the next `restart_program` on; this one keeps its files until it ends. On Linux
// each file of the archive takes the place of the older one: all of them or, when one cannot be, none. On
// Windows the restart runs the installer first, which does likewise.
//
// Whoever calls this has checked who made the package.
Result<> install_update(std::string_view package, const std::filesystem::path& folder);

// Why the installer that ran before this start left the old version, in the system's words.
[[nodiscard]] std::optional<std::string> failed_update();

}
