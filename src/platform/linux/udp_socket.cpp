#include "platform/udp_socket.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>
#include <utility>

namespace platform {
namespace {

auto system_failure() { return fail("{}", std::generic_category().message(errno)); }

int new_socket() { return ::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0); }

sockaddr_in address_of(in_addr_t host, std::uint16_t port) {
    return {.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(host)}};
}

}

Result<UdpSocket> UdpSocket::to_local_port(std::uint16_t port) {
    UdpSocket made(new_socket());
    const sockaddr_in address = address_of(INADDR_LOOPBACK, port);
    if (made.socket_ < 0
        || connect(made.socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
        return system_failure();
    return made;
}

Result<UdpSocket> UdpSocket::on_port(std::uint16_t port) {
    UdpSocket made(new_socket());
    const sockaddr_in address = address_of(INADDR_ANY, port);
    if (made.socket_ < 0
        || bind(made.socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
        return system_failure();
    setsockopt(made.socket_, SOL_SOCKET, SO_RCVBUF, &waiting_room, sizeof waiting_room);
    return made;
}

UdpSocket::UdpSocket(UdpSocket&& other) noexcept
    : socket_(std::exchange(other.socket_, -1)), sender_(other.sender_) {}
UdpSocket& UdpSocket::operator=(UdpSocket&& other) noexcept {
    std::swap(socket_, other.socket_);
    std::swap(sender_, other.sender_);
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
    sockaddr_in from{};
    socklen_t from_length = sizeof from;
    const ssize_t length = recvfrom(socket_, into.data(), into.size(), MSG_TRUNC,
                                    reinterpret_cast<sockaddr*>(&from), &from_length);
    if (length < 0 && (errno == EAGAIN || errno == EWOULDBLOCK)) return std::nullopt;
    if (length < 0) return system_failure();
    sender_ = ntohl(from.sin_addr.s_addr);
    if (static_cast<std::size_t>(length) > into.size())
        return fail("a datagram of {} bytes is longer than the {} expected", length, into.size());
    return static_cast<std::size_t>(length);
}

bool UdpSocket::wait(std::chrono::milliseconds limit) const {
    pollfd waiting{.fd = socket_, .events = POLLIN, .revents = 0};
    return poll(&waiting, 1, static_cast<int>(limit.count())) > 0;
}

std::uint16_t UdpSocket::own_port() const {
    sockaddr_in address{};
    socklen_t length = sizeof address;
    const bool known = getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &length) == 0;
    return known ? ntohs(address.sin_port) : 0;
}

}
