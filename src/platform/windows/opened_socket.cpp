#include "platform/opened_socket.h"

#include "platform/windows/win32.h"

namespace platform {

void close_on_exec(std::intptr_t socket) {
    SetHandleInformation(reinterpret_cast<HANDLE>(socket), HANDLE_FLAG_INHERIT, 0);
}

// What Linux calls "reuse" would let two programs listen on one port here.
void share_no_port(std::intptr_t socket) {
    const BOOL yes = TRUE;
    setsockopt(static_cast<SOCKET>(socket), SOL_SOCKET, SO_EXCLUSIVEADDRUSE,
               reinterpret_cast<const char*>(&yes), sizeof yes);
}

}
