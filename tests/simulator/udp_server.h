#pragma once
#include <netinet/in.h>

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace simulator {

// A port of this machine that answers whoever writes to it.
class UdpServer {
public:
    explicit UdpServer(std::uint16_t port);  // 0: any free one
    ~UdpServer();
    UdpServer(const UdpServer&) = delete;
    UdpServer& operator=(const UdpServer&) = delete;

    struct Letter {
        sockaddr_in from;
        std::vector<std::byte> datagram;
    };
    std::optional<Letter> receive();
    void send(const sockaddr_in& to, std::span<const std::byte> datagram) const;
    [[nodiscard]] std::uint16_t port() const;

private:
    int socket_;
};

}
