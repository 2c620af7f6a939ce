#include "platform/read_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>

namespace platform {

Result<> read_in_blocks(const std::filesystem::path& path,
                        const std::function<void(std::string_view)>& take) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (file < 0) return fail_with(opening, std::strerror(errno));
    std::array<char, 65'536> block;
    ssize_t got = 0;
    while ((got = read(file, block.data(), block.size())) > 0 || (got < 0 && errno == EINTR))
        if (got > 0) take({block.data(), static_cast<std::size_t>(got)});
    const int error = errno;
    close(file);
    if (got < 0) return fail_with(reading, std::strerror(error));
    return {};
}

}
