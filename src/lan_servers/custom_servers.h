#pragma once
#include "lan_servers/acc_hook/server_block.h"
#include "settings/sections/lan_servers.h"

// The servers that the user enters by hand. Errors like "server.duplicate" are keys: the pages have the
// words.
namespace lan_servers {

// The name without the white space around it.
[[nodiscard]] Result<std::string> validate_server_name(std::string_view name);
// Those whose names pass; the others are logged.
[[nodiscard]] std::vector<LanServerEntry> filter_server_names(std::vector<LanServerEntry> servers);

using CustomServers = std::vector<settings::CustomServer>;

[[nodiscard]] Result<> add_custom_server(CustomServers& servers, const LanServerEntry& server);
[[nodiscard]] Result<> remove_custom_server(CustomServers& servers, std::size_t index);
[[nodiscard]] Result<> toggle_custom_server(CustomServers& servers, std::size_t index, bool enabled);
[[nodiscard]] Result<> set_active_server(CustomServers& servers, std::size_t index);  // and the others off

}
