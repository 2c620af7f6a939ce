#include "platform/read_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>

namespace platform {

Result<std::string> read_file(const std::filesystem::path& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (file < 0) return fail("{}", std::strerror(errno));
    std::string content;
    std::array<char, 65'536> block;
    ssize_t got = 0;
    while ((got = read(file, block.data(), block.size())) > 0)
        content.append(block.data(), static_cast<std::size_t>(got));
    const int error = errno;
    close(file);
    if (got < 0) return fail("{}", std::strerror(error));
    return content;
}

}
