#include "tcp_client.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>

namespace simulator {

TcpClient::TcpClient(std::uint16_t port) : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    const sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    const timeval patience{.tv_sec = 20, .tv_usec = 0};
    setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    is_connected_ = connect(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
}

TcpClient::~TcpClient() { close(socket_); }

void TcpClient::send(std::string_view bytes) const {
    ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
}

std::string TcpClient::read_until(std::string_view text) const {
    std::string all;
    std::array<char, 4096> piece{};
    while (text.empty() || all.find(text) == std::string::npos) {
        const ssize_t size = recv(socket_, piece.data(), piece.size(), 0);
        if (size <= 0) break;
        all.append(piece.data(), static_cast<std::size_t>(size));
    }
    return all;
}

bool TcpClient::skip(std::size_t bytes) const {
    std::string dropped(bytes, '\0');
    return recv(socket_, dropped.data(), bytes, MSG_WAITALL) == static_cast<ssize_t>(bytes);
}

bool TcpClient::join_stream() const {
    send(
        "GET /ws HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n"
        "Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\n\r\n");
    return read_until(")\"}}").find("(client #") != std::string::npos;
}

}
