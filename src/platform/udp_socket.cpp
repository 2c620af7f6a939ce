#include "platform/udp_socket.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>
#include <utility>

namespace platform {
namespace {

auto system_failure() { return fail("{}", std::generic_category().message(errno)); }

}

Result<UdpSocket> UdpSocket::to_local_port(std::uint16_t port) {
    UdpSocket made(::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    if (made.socket_ < 0 || connect(made.socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0)
        return system_failure();
    return made;
}

UdpSocket::UdpSocket(UdpSocket&& other) noexcept : socket_(std::exchange(other.socket_, -1)) {}
UdpSocket& UdpSocket::operator=(UdpSocket&& other) noexcept {
    std::swap(socket_, other.socket_);
    return *this;
}
UdpSocket::~UdpSocket() {
    if (socket_ >= 0) ::close(socket_);
}

Result<> UdpSocket::send(std::span<const std::byte> datagram) {
    if (::send(socket_, datagram.data(), datagram.size(), MSG_NOSIGNAL) < 0) return system_failure();
    return {};
}

Result<std::optional<std::size_t>> UdpSocket::receive(std::span<std::byte> into) {
    // With this flag the answer is the datagram's own length, not that of what was left of it.
    const ssize_t length = recv(socket_, into.data(), into.size(), MSG_TRUNC);
    if (length < 0 && (errno == EAGAIN || errno == EWOULDBLOCK)) return std::nullopt;
    if (length < 0) return system_failure();
    if (static_cast<std::size_t>(length) > into.size())
        return fail("a datagram of {} bytes is longer than the {} expected", length, into.size());
    return static_cast<std::size_t>(length);
}

std::uint16_t UdpSocket::own_port() const {
    sockaddr_in address{};
    socklen_t length = sizeof address;
    const bool known = getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &length) == 0;
    return known ? ntohs(address.sin_port) : 0;
}

}
