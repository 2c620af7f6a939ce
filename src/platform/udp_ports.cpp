#include "platform/udp_ports.h"

#include <fmt/core.h>

#include <fstream>
#include <sstream>
#include <string>

namespace platform {

bool udp_port_in_use(std::uint16_t port) {
    // "  42: 00000000:5129 00000000:0000 07 ...": the local address and port, in hexadecimal
    const std::string wanted = fmt::format(":{:04X}", port);
    for (const char* table : {"/proc/net/udp", "/proc/net/udp6"}) {
        std::ifstream lines(table);
        for (std::string line; std::getline(lines, line);) {
            std::string slot, local;
            std::istringstream(line) >> slot >> local;
            if (local.ends_with(wanted)) return true;
        }
    }
    return false;
}

}
