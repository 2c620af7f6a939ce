#include "udp_server.h"

#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

namespace simulator {

UdpServer::UdpServer(std::uint16_t port)
    : socket_(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
    const sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    if (bind(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
        throw std::system_error(errno, std::generic_category(), "port " + std::to_string(port));
}

UdpServer::~UdpServer() { close(socket_); }

std::optional<UdpServer::Letter> UdpServer::receive() {
    Letter letter{.from = {}, .datagram = std::vector<std::byte>(65'536)};
    socklen_t size = sizeof letter.from;
    const ssize_t length = recvfrom(socket_, letter.datagram.data(), letter.datagram.size(), 0,
                                    reinterpret_cast<sockaddr*>(&letter.from), &size);
    if (length < 0) return std::nullopt;
    letter.datagram.resize(static_cast<std::size_t>(length));
    return letter;
}

void UdpServer::send(const sockaddr_in& to, std::span<const std::byte> datagram) const {
    sendto(socket_, datagram.data(), datagram.size(), MSG_NOSIGNAL, reinterpret_cast<const sockaddr*>(&to),
           sizeof to);
}

std::uint16_t UdpServer::port() const {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
}

}
