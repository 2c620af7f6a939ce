#include "platform/file_handle.h"

#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>

namespace platform {

FileHandle::~FileHandle() {
    if (file_ >= 0) close(file_);
}

Result<> FileHandle::write_at(std::size_t at, std::span<const std::byte> bytes) const {
    while (!bytes.empty()) {
        const ssize_t written = pwrite(file_, bytes.data(), bytes.size(), static_cast<off_t>(at));
        if (written < 0) return fail("{}", std::strerror(errno));
        bytes = bytes.subspan(static_cast<std::size_t>(written));
        at += static_cast<std::size_t>(written);
    }
    return {};
}

Result<Pipe> make_pipe() {
    std::array<int, 2> ends{};
    if (pipe2(ends.data(), O_CLOEXEC) != 0) return fail("{}", std::strerror(errno));
    return Pipe{FileHandle(ends[0]), FileHandle(ends[1])};
}

}
