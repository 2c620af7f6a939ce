#include "platform/network_addresses.h"

#include <arpa/inet.h>
#include <ifaddrs.h>

#include <algorithm>
#include <array>
#include <memory>

namespace platform {
namespace {

bool is_loopback(std::uint32_t ipv4) { return ipv4 >> IN_CLASSA_NSHIFT == IN_LOOPBACKNET; }

std::vector<std::uint32_t> own_addresses() {
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) first = nullptr;
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(first, freeifaddrs);
    std::vector<std::uint32_t> addresses;
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next)
        if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET)
            addresses.push_back(
                ntohl(reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr.s_addr));
    return addresses;
}

}

std::vector<std::string> lan_ipv4_addresses() {
    std::vector<std::string> addresses;
    for (const std::uint32_t own : own_addresses()) {
        if (is_loopback(own)) continue;
        const in_addr address{htonl(own)};
        std::array<char, INET_ADDRSTRLEN> dotted{};
        addresses.emplace_back(inet_ntop(AF_INET, &address, dotted.data(), dotted.size()));
    }
    if (addresses.empty()) addresses.emplace_back("127.0.0.1");
    return addresses;
}

bool is_address_of_this_machine(std::uint32_t ipv4) {
    return is_loopback(ipv4) || std::ranges::count(own_addresses(), ipv4) > 0;
}

}
