#pragma once
#include "base/result.h"

#include <filesystem>
#include <string>
#include <string_view>

// The text files of Windows games, as UTF-8 without a byte-order mark. One of more than 50 MiB is refused
// unread.
namespace platform {

// The error is only the reason: the caller says which file it wanted.
[[nodiscard]] Result<std::string> read_utf8_text(const std::filesystem::path& path);

// Assetto Corsa Competizione also writes UTF-16, of either byte order, with or without a mark.
[[nodiscard]] Result<std::string> read_acc_json_text(const std::filesystem::path& path);
// In the encoding that the file has: nobody knows whether the game reads another one.
Result<> replace_acc_json_text(const std::filesystem::path& path, std::string_view text);

}
