#pragma once
#include <filesystem>
#include <system_error>

namespace platform {

// As std::filesystem::rename, for a file or a folder. On Windows nothing moves while somebody looks into it,
// as virus scanners do with every new file: they are waited for.
void move_file(const std::filesystem::path& from, const std::filesystem::path& to, std::error_code& error);

}
