#include "platform/process_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

namespace platform {

Result<bool> lock_for_this_process(const std::filesystem::path& file) {
    // Closed in every program that this one starts: a page's process may outlive a crash, and would keep the
    // lock.
    const int handle = open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (handle < 0) return fail("{}: {}", file.string(), std::strerror(errno));
    if (flock(handle, LOCK_EX | LOCK_NB) == 0) return true;  // the handle stays open
    const int reason = errno;
    close(handle);
    if (reason == EWOULDBLOCK) return false;
    return fail("{}: {}", file.string(), std::strerror(reason));
}

}
