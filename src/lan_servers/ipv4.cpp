#include "lan_servers/ipv4.h"

#include "base/numbers.h"
#include "base/text.h"

namespace lan_servers {

std::optional<Ipv4> parse_ipv4(std::string_view text) {
    const std::vector<std::string_view> parts = split(text, '.');
    Ipv4 address{};
    if (parts.size() != address.size()) return std::nullopt;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const auto octet = number_from<std::uint8_t>(parts[i]);
        if (!octet || (parts[i].size() > 1 && parts[i].front() == '0')) return std::nullopt;
        address[i] = *octet;
    }
    return address;
}

}
