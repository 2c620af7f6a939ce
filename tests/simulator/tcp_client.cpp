#include "tcp_client.h"

#include "platform/opened_socket.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/read.hpp>
#include <boost/asio/write.hpp>

#include <array>
#include <span>

namespace simulator {

namespace asio = boost::asio;
using asio::ip::tcp;

struct TcpClient::Socket {
    asio::io_context io;
    tcp::socket socket{io};

    // Fills `into`, or only takes what is there. How many bytes came; 0 behind the last, and after 20 s.
    std::size_t receive(std::span<char> into, std::size_t least) {
        std::size_t got = 0;
        asio::async_read(socket, asio::buffer(into.data(), into.size()), asio::transfer_at_least(least),
                         [&](const boost::system::error_code&, std::size_t size) { got = size; });
        io.restart();
        io.run_for(std::chrono::seconds(20));
        boost::system::error_code ignored;
        if (!io.stopped()) socket.cancel(ignored);
        io.run();
        return got;
    }
};

TcpClient::TcpClient(std::uint16_t port) : socket_(std::make_unique<Socket>()) {
    boost::system::error_code error;
    socket_->socket.connect({asio::ip::address_v4::loopback(), port}, error);
    is_connected_ = !error;
    if (is_connected_) platform::close_on_exec(socket_->socket.native_handle());
}

TcpClient::~TcpClient() = default;

void TcpClient::send(std::string_view bytes) const {
    boost::system::error_code ignored;
    asio::write(socket_->socket, asio::buffer(bytes), ignored);
}

std::string TcpClient::read_until(std::string_view text) const {
    std::string all;
    std::array<char, 4096> piece{};
    while (text.empty() || all.find(text) == std::string::npos) {
        const std::size_t size = socket_->receive(piece, 1);
        if (size == 0) break;
        all.append(piece.data(), size);
    }
    return all;
}

bool TcpClient::skip(std::size_t bytes) const {
    std::string dropped(bytes, '\0');
    return socket_->receive(dropped, bytes) == bytes;
}

bool TcpClient::join_stream() const {
    send(
        "GET /ws HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n"
        "Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\n\r\n");
    return read_until(")\"}}").find("(client #") != std::string::npos;
}

}
