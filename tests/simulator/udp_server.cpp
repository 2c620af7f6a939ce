#include "udp_server.h"

#include "platform/opened_socket.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/udp.hpp>

namespace simulator {

using boost::asio::ip::udp;

namespace {

udp::endpoint endpoint(UdpAddress address) {
    return {boost::asio::ip::address_v4(address.host), address.port};
}

}

struct UdpServer::Socket {
    boost::asio::io_context io;
    udp::socket socket;
    explicit Socket(UdpAddress own) : socket(io, endpoint(own)) {}
};

UdpServer::UdpServer(std::uint16_t port, std::uint32_t host)
    : socket_(std::make_unique<Socket>(UdpAddress{.port = port, .host = host})) {
    platform::close_on_exec(socket_->socket.native_handle());
    socket_->socket.non_blocking(true);
}

UdpServer::~UdpServer() = default;

std::optional<UdpServer::Letter> UdpServer::receive() {
    std::vector<std::byte> datagram(65'536);
    udp::endpoint from;
    boost::system::error_code error;
    datagram.resize(socket_->socket.receive_from(boost::asio::buffer(datagram), from, 0, error));
    if (error) return std::nullopt;
    return Letter{.from = {.port = from.port(), .host = from.address().to_v4().to_uint()},
                  .datagram = std::move(datagram)};
}

void UdpServer::send(UdpAddress to, std::span<const std::byte> datagram) const {
    boost::system::error_code ignored;  // nobody may listen
    socket_->socket.send_to(boost::asio::buffer(datagram.data(), datagram.size()), endpoint(to), 0, ignored);
}

std::uint16_t UdpServer::port() const { return socket_->socket.local_endpoint().port(); }

}
