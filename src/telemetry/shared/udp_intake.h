#pragma once
#include "base/clock.h"
#include "platform/network_addresses.h"
#include "platform/udp_socket.h"

#include <functional>
#include <vector>

namespace telemetry {

// The datagrams that a game sends to a port of ours, from this machine or a console. Anybody on the network
// could send there as well, and the formats have no sign-on; somebody else in the house may play the same
// game and broadcast it. So a game on this machine always wins, and keeps its place however long it is
// paused. Of others the first is taken, until it has been silent for longer than any pause.
class UdpIntake {
public:
    using IsThisMachine = std::function<bool(std::uint32_t address)>;

    explicit UdpIntake(platform::UdpSocket socket,
                       IsThisMachine is_this_machine = platform::is_address_of_this_machine)
        : socket_(std::move(socket)), is_this_machine_(std::move(is_this_machine)), buffer_(65'536) {}

    // Hands over all that waits. The function answers whether it was valid.
    Result<> drain(Instant now, const std::function<bool(std::span<const std::byte>)>& take);
    [[nodiscard]] bool wait(std::chrono::milliseconds limit) const { return socket_.wait(limit); }

private:
    struct Sender {
        std::uint32_t address;
        bool is_here;
        Instant heard_at;
    };
    [[nodiscard]] bool may_be_the_game(std::uint32_t sender, Instant now);

    platform::UdpSocket socket_;
    IsThisMachine is_this_machine_;
    std::vector<std::byte> buffer_;
    std::optional<Sender> game_, stranger_;  // who was asked about last: a flood costs one question
};

}
