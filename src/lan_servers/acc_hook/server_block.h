#pragma once
#include "base/guarded.h"
#include "base/result.h"
#include "platform/shared_memory.h"

#include <cstdint>
#include <string>
#include <vector>

namespace lan_servers {

struct LanServerEntry {
    std::string name, address;  // dotted IPv4
    std::uint16_t port = 0;
};

// The list of servers that the hook reads inside the game.
class ServerBlock {
public:
    static constexpr std::string_view name = "Local\\CorvexLumoraServers";
    static constexpr std::size_t most_servers = 100;
    static constexpr std::size_t size = 104'016;

    explicit ServerBlock(const std::string& folder = "/dev/shm")
        : block_(std::in_place, name, size, folder) {}

    // Makes the block, with an empty list. Does nothing when that was done before.
    Result<> open();
    [[nodiscard]] bool is_open() { return block_.lock()->is_open(); }
    // Replaces the whole list. One that holds a server that the game cannot show changes nothing.
    Result<> write(const std::vector<LanServerEntry>& servers);

private:
    Guarded<platform::PublishedBlock> block_;
};

}
