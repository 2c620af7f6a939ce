#include "platform/held_file.h"

#include "platform/file_handle.h"
#include "platform/windows/win32.h"

#include <tuple>

namespace platform {

void wait_while_held(const std::filesystem::path& path) {
    constexpr DWORD any_sharing = FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE;
    std::ignore = succeeds_soon([&] {
        const FileHandle opened(number_of(
            CreateFileW(path.c_str(), GENERIC_READ, any_sharing, nullptr, OPEN_EXISTING, 0, nullptr)));
        return static_cast<bool>(opened);
    });
}

}
