#include "platform/opened_socket.h"

#include "platform/windows/win32.h"

namespace platform {

void close_on_exec(std::intptr_t socket) {
    SetHandleInformation(reinterpret_cast<HANDLE>(socket), HANDLE_FLAG_INHERIT, 0);
}

// Windows gives a port to one program anyway, unless that asks for what Linux calls "reuse". Asked to give it
// "exclusively", it would not give it to our next listener while somebody is still connected to the last one.
void share_no_port(std::intptr_t) {}

}
