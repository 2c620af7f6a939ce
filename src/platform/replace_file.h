#pragma once
#include "base/clock.h"
#include "base/result.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// How far a replacement got, as the code of its error.
enum ReplaceStep : std::uint8_t { writing = 1, flushing, replacing };

// Gives a file new content as a whole: whoever reads it, and whoever finds it after a crash, sees all of the
// old content or all of the new one. The folder must exist. The content is written beside the file first,
// under `temporary` or a name of its own; nothing of that stays after a failure.
Result<> replace_file(const std::filesystem::path& path, std::string_view content,
                      const std::filesystem::path& temporary = {});
// The same for a file that is the user's alone, from its first byte.
Result<> replace_private_file(const std::filesystem::path& path, std::string_view content);

// Whether the rights of the user, and the disk, let this file be made or replaced. Its folder may be missing.
[[nodiscard]] bool may_replace(const std::filesystem::path& path);

// A file that could not be used makes room for a new one: it is moved to "<path>.backup.<seconds>", or copied
// where that fails. Answers that name. None: neither worked, and it must not be overwritten.
std::optional<std::string> set_aside(const std::filesystem::path& path, std::string_view reason,
                                     WallTime now);

}
