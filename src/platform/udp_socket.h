#pragma once
#include "base/result.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace platform {

// Datagrams, without ever waiting.
class UdpSocket {
public:
    // From any free port to this one of the same machine; hears only what comes from there.
    [[nodiscard]] static Result<UdpSocket> to_local_port(std::uint16_t port);
    UdpSocket(UdpSocket&& other) noexcept;
    UdpSocket& operator=(UdpSocket&& other) noexcept;
    ~UdpSocket();

    Result<> send(std::span<const std::byte> datagram);
    // The length of the next datagram; none when nothing waits. Fails for one that is longer than `into`, and
    // once after sending to a port where nobody listens.
    Result<std::optional<std::size_t>> receive(std::span<std::byte> into);
    [[nodiscard]] std::uint16_t own_port() const;  // 0 when it cannot be told

private:
    explicit UdpSocket(int socket) : socket_(socket) {}
    int socket_;
};

}
