// Publishes each line of its input as a list of LAN servers, a name a word, as the program would.
#include "base/text.h"
#include "lan_servers/acc_hook/server_block.h"
#include "platform/wine/game_watcher.h"

#include <iostream>

int main() {
    const platform::wine::GameWatcher watcher;
    lan_servers::ServerBlock block(*watcher.blocks());
    if (!block.open()) return 1;
    for (std::string line; std::getline(std::cin, line);) {
        std::vector<lan_servers::LanServerEntry> servers;
        for (const std::string_view name : words(line))
            servers.push_back({std::string(name), "10.0.0.1", 9600});
        if (!block.write(servers)) return 1;
        std::cout << "written" << std::endl;
    }
}
