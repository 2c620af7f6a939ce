#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace simulator {

struct UdpAddress {
    std::uint16_t port;
    std::uint32_t host = 0x7F000001;  // 127.0.0.1
};

// A port of this machine that answers whoever writes to it.
class UdpServer {
public:
    explicit UdpServer(std::uint16_t port, std::uint32_t host = 0x7F000001);  // 0: any free one
    ~UdpServer();

    struct Letter {
        UdpAddress from;
        std::vector<std::byte> datagram;
    };
    std::optional<Letter> receive();
    void send(UdpAddress to, std::span<const std::byte> datagram) const;
    [[nodiscard]] std::uint16_t port() const;

private:
    struct Socket;
    std::unique_ptr<Socket> socket_;
};

}
