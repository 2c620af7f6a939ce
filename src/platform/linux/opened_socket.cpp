#include "platform/opened_socket.h"

#include <fcntl.h>
#include <sys/socket.h>

namespace platform {

void close_on_exec(std::intptr_t socket) { fcntl(static_cast<int>(socket), F_SETFD, FD_CLOEXEC); }

void share_no_port(std::intptr_t socket) {
    const int yes = 1;
    setsockopt(static_cast<int>(socket), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
}

}
