#pragma once
#include "base/result.h"

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace platform {

// Datagrams. Only `wait` ever waits.
class UdpSocket {
public:
    // From any free port to this one of the same machine; hears only what comes from there.
    [[nodiscard]] static Result<UdpSocket> to_local_port(std::uint16_t port);
    // Hears whoever sends to this port, on this machine or another.
    [[nodiscard]] static Result<UdpSocket> on_port(std::uint16_t port);
    UdpSocket(UdpSocket&& other) noexcept;
    UdpSocket& operator=(UdpSocket&& other) noexcept;
    ~UdpSocket();

    Result<> send(std::span<const std::byte> datagram);
    // The length of the next datagram; none when nothing waits. Fails for one that is longer than `into`, and
    // once after sending to a port where nobody listens.
    Result<std::optional<std::size_t>> receive(std::span<std::byte> into);
    // Who sent the datagram that was received last, as an IPv4 address.
    [[nodiscard]] std::uint32_t sender() const { return sender_; }
    // Whether a datagram waits, or comes within that time.
    [[nodiscard]] bool wait(std::chrono::milliseconds limit) const;
    [[nodiscard]] std::uint16_t own_port() const;  // 0 when it cannot be told

private:
    // For a loop that is held up: F1 sends 400 KB a second, and says only once how a race ended.
    static constexpr int waiting_room = 1 << 20;

    explicit UdpSocket(int socket) : socket_(socket) {}
    int socket_;
    std::uint32_t sender_ = 0;
};

}
