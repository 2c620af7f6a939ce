#pragma once
#include <cstdint>

// For sockets that a library has opened.
namespace platform {

// No program that we start inherits it.
void close_on_exec(std::intptr_t socket);
// Before a server's is bound. Where an earlier server has just ended, its port is free at once; where one
// still listens, binding fails.
void share_no_port(std::intptr_t socket);

}
