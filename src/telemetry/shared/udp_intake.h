#pragma once
#include "base/clock.h"
#include "platform/udp_socket.h"

#include <functional>
#include <vector>

namespace telemetry {

// The datagrams that a game sends to a port of ours, from this machine or a console. Anybody on the network
// could send there as well, and the formats have no sign-on: whoever sent the first valid datagram is the
// game, until it falls silent.
class UdpIntake {
public:
    explicit UdpIntake(platform::UdpSocket socket) : socket_(std::move(socket)), buffer_(65'536) {}

    // Hands over all that waits. The function answers whether it was valid.
    Result<> drain(Instant now, const std::function<bool(std::span<const std::byte>)>& take);
    [[nodiscard]] bool wait(std::chrono::milliseconds limit) const { return socket_.wait(limit); }

private:
    struct Sender {
        std::uint32_t address;
        Instant heard_at;
    };
    platform::UdpSocket socket_;
    std::vector<std::byte> buffer_;
    std::optional<Sender> game_;
};

}
