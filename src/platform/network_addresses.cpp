#include "platform/network_addresses.h"

#include <arpa/inet.h>
#include <ifaddrs.h>

#include <array>
#include <memory>

namespace platform {

std::vector<std::string> lan_ipv4_addresses() {
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) first = nullptr;
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(first, freeifaddrs);
    std::vector<std::string> addresses;
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        const in_addr address = reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr;
        if (ntohl(address.s_addr) >> IN_CLASSA_NSHIFT == IN_LOOPBACKNET) continue;
        std::array<char, INET_ADDRSTRLEN> dotted{};
        addresses.emplace_back(inet_ntop(AF_INET, &address, dotted.data(), dotted.size()));
    }
    if (addresses.empty()) addresses.emplace_back("127.0.0.1");
    return addresses;
}

}
