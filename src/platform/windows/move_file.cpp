#include "platform/move_file.h"

#include "platform/windows/win32.h"

namespace platform {

void move_file(const std::filesystem::path& from, const std::filesystem::path& to, std::error_code& error) {
    error.clear();
    const auto move = [&] {
        return MoveFileExW(from.c_str(), to.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH) != 0;
    };
    if (!succeeds_soon(move)) error.assign(static_cast<int>(GetLastError()), std::system_category());
}

}
