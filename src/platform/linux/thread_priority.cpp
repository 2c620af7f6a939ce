#include "platform/thread_priority.h"

#include <sys/resource.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

namespace platform {

Result<> lower_this_thread_to_idle() {
    if (setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), 19) != 0)
        return fail("{}", std::strerror(errno));
    return {};
}

}
