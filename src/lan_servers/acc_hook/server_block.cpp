#include "lan_servers/acc_hook/server_block.h"

#include "base/log.h"
#include "base/text.h"
#include "lan_servers/ipv4.h"

#include <algorithm>
#include <array>
#include <bit>
#include <span>

namespace lan_servers {
namespace {

constexpr LogTarget log{"corvex_lumora_lib::acc_hook::ipc"};

// The block as the hook reads it: a header and a slot for each server that there may be.
static_assert(std::endian::native == std::endian::little);
struct Header {
    std::array<char, 4> magic{'S', 'L', 'X', 'C'};
    std::uint32_t version = 1;
    std::uint32_t count = 0;
    std::uint32_t reserved = 0;
};
struct Slot {
    std::array<char, 1024> name{};  // ends with a zero
    Ipv4 address{};
    std::uint16_t port = 0;
    std::array<std::uint8_t, 10> padding{};
};
static_assert(sizeof(Header) + ServerBlock::most_servers * sizeof(Slot) == ServerBlock::size);

Result<Slot> slot_of(const LanServerEntry& server) {
    Slot slot;
    if (server.name.size() >= slot.name.size())
        return fail("Server name too long (max {} bytes)", slot.name.size() - 1);
    std::ranges::copy(server.name, slot.name.begin());
    const auto address = parse_ipv4(server.address);
    if (!address)
        return fail("Invalid IP address: {}",
                    without_control_characters(first_characters(server.address, 500)));
    slot.address = *address;
    slot.port = server.port;
    return slot;
}

}

ServerBlock::ServerBlock(platform::GameBlocks& games, const std::string& folder)
    : block_(std::in_place, name, size, folder),
      games_(games),
      in_game_(std::make_shared<platform::GuestBlock>(names::GameKind::ACC, name, size, sizeof(Header))) {}

Result<> ServerBlock::put(const platform::PublishedBlock& block, std::span<const std::byte> bytes,
                          std::size_t at) {
    TRY(block.write(bytes, at));
    return in_game_->write(bytes, at);
}

Result<> ServerBlock::put_header(const platform::PublishedBlock& block, std::size_t count) {
    const Header header{.count = static_cast<std::uint32_t>(count)};
    return put(block, std::as_bytes(std::span(&header, 1)), 0);
}

Result<> ServerBlock::open() {
    const auto block = block_.lock();
    if (block->is_open()) {
        log.info("[ACC_IPC] Shared memory already initialized");
        return {};
    }
    log.info("[ACC_IPC] Initializing shared memory: {}", name);
    const auto made = block->open().and_then([&] { return put_header(*block, 0); });
    if (!made) return fail("Failed to create shared memory: {}", made.error().text);
    games_.add_guest(in_game_);
    log.info("[ACC_IPC] Shared memory initialized successfully ({} bytes)", size);
    return {};
}

Result<> ServerBlock::write(const std::vector<LanServerEntry>& servers) {
    if (servers.size() > most_servers) return fail("Too many servers (max {})", most_servers);
    const auto block = block_.lock();
    if (!block->is_open()) return fail("Shared memory not initialized");
    log.info("[ACC_IPC] Writing {} server(s) to shared memory", servers.size());
    std::vector<Slot> slots(most_servers);
    for (std::size_t i = 0; i < servers.size(); ++i) slots[i] = TRY(slot_of(servers[i]));
    // The hook takes no lock. While the slots change, a count of 0 keeps it away from them.
    const auto published =
        put_header(*block, 0)
            .and_then([&] { return put(*block, std::as_bytes(std::span(slots)), sizeof(Header)); })
            .and_then([&] { return put_header(*block, servers.size()); });
    if (!published) return fail("Failed to map shared memory: {}", published.error().text);
    for (const LanServerEntry& server : servers)
        log.info("[ACC_IPC]   - {} ({}:{})", without_control_characters(server.name), server.address,
                 server.port);
    return {};
}

}
