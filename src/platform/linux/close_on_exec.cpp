#include "platform/close_on_exec.h"

#include <fcntl.h>

namespace platform {

void close_on_exec(int descriptor) { fcntl(descriptor, F_SETFD, FD_CLOEXEC); }

}
