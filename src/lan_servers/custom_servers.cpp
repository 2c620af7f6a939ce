#include "lan_servers/custom_servers.h"

#include "base/log.h"
#include "base/text.h"
#include "base/unicode.h"
#include "lan_servers/ipv4.h"

#include <algorithm>

namespace lan_servers {
namespace {

constexpr std::size_t longest_name = 1023, longest_typed_name = 255;  // bytes

bool is_control(char32_t character) { return character < 0x20 || (character >= 0x7F && character <= 0x9F); }

// "This network", loopback, link-local, and multicast with all above it
bool is_reserved(const Ipv4& address) {
    return address[0] == 0 || address[0] == 127 || (address[0] == 169 && address[1] == 254)
           || address[0] >= 224;
}

Result<> check_index(const CustomServers& servers, std::size_t index) {
    if (index >= servers.size()) return fail("server.invalid_index");
    return {};
}

}

Result<std::string> validate_server_name(std::string_view name) {
    name = trim(name);
    if (name.empty()) return fail("server name is empty or whitespace only");
    if (name.size() > longest_name) return fail("server name exceeds {} bytes", longest_name);
    if (std::ranges::any_of(code_points(name), is_control))
        return fail("server name contains control characters");
    return std::string(name);
}

std::vector<LanServerEntry> filter_server_names(std::vector<LanServerEntry> servers) {
    std::vector<LanServerEntry> kept;
    for (LanServerEntry& server : servers) {
        if (auto name = validate_server_name(server.name))
            kept.push_back({std::move(*name), std::move(server.address), server.port});
        else
            log_info("[LAN_SERVERS] Skipping server entry: {} (name is {} bytes)", name.error().text,
                     server.name.size());
    }
    return kept;
}

Result<> add_custom_server(CustomServers& servers, const LanServerEntry& server) {
    const auto address = parse_ipv4(server.address);
    if (!address) return fail("Invalid IP address format (IPv4 required)");
    if (is_reserved(*address))
        return fail("IP address is in a reserved range that is not valid for a remote server");
    if (server.port == 0) return fail("server.port_nonzero");
    if (server.name.size() > longest_typed_name)
        return fail("Server name exceeds {}-byte limit", longest_typed_name);
    std::string name = TRY(validate_server_name(server.name));
    if (servers.size() >= ServerBlock::most_servers)
        return fail("Cannot add server: {} already configured (limit)", ServerBlock::most_servers);
    const auto is_same = [&](const auto& known) {
        return known.ip == server.address && known.port == server.port;
    };
    if (std::ranges::any_of(servers, is_same)) return fail("server.duplicate");
    servers.push_back({std::move(name), server.address, server.port});
    return {};
}

Result<> remove_custom_server(CustomServers& servers, std::size_t index) {
    TRY(check_index(servers, index));
    servers.erase(servers.begin() + static_cast<std::ptrdiff_t>(index));
    return {};
}

Result<> toggle_custom_server(CustomServers& servers, std::size_t index, bool enabled) {
    TRY(check_index(servers, index));
    servers[index].enabled = enabled;
    return {};
}

Result<> set_active_server(CustomServers& servers, std::size_t index) {
    TRY(check_index(servers, index));
    for (std::size_t i = 0; i < servers.size(); ++i) servers[i].enabled = i == index;
    return {};
}

}
