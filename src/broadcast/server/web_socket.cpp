/*
 * Puts a Beast WebSocket stream behind the WebSocket interface. After the handshake the owner gets
 * the socket, calls listen, which starts an endless read, and may then send. Each pending
 * operation holds a shared pointer to the object, which so outlives its owner until the last one
 * has finished. However the connection ends, end reports it once.
 */
#include "broadcast/server/web_socket.h"

#include <boost/asio/write.hpp>
#include <boost/beast/websocket.hpp>

#include <array>
#include <optional>
#include <utility>

namespace broadcast {
namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace websocket = beast::websocket;
using asio::ip::tcp;
using beast::error_code;

class Upgraded final : public WebSocket, public std::enable_shared_from_this<Upgraded> {
public:
    Upgraded(tcp::socket socket, Guests::Place place)
        : place_(std::move(place)), socket_(std::move(socket)) {}

    // Nobody gets the socket before the handshake is over: a write during it would end the program.
    void accept(const HttpMessage& upgrade, std::function<void(std::shared_ptr<WebSocket>)> opened) {
        socket_.auto_fragment(false);  // or every message goes out in pieces of 4 KB, at six times the cost
        socket_.read_message_max(0);   // nothing of it is kept
        socket_.async_accept(upgrade,
                             [self = shared_from_this(), opened = std::move(opened)](error_code error) {
                                 // If the handshake fails, nobody is told: the last pointer goes
                                 // with this handler, and the socket and its place with it.
                                 if (!error) opened(self);
                             });
    }

    void listen(Events events) override {
        events_ = std::move(events);
        // Holds a bare this, since the callback is stored in the object's own stream and a shared
        // pointer would keep it alive for good. Beast calls it from within a read, so pings are
        // noticed only while one is pending.
        socket_.control_callback([this](websocket::frame_type type, beast::string_view) {
            if (type == websocket::frame_type::ping && !has_ended_) events_.pinged();
        });
        read();
    }

    void send(Text text) override {
        // Taken before the text moves into the handler. The move passes on the pointer and leaves
        // the string where it is, so these bytes stay valid until the write is over. The next send
        // must wait for the sent event.
        const auto bytes = asio::buffer(*text);
        socket_.async_write(
            bytes, [self = shared_from_this(), text = std::move(text)](error_code error, std::size_t) {
                if (error)
                    self->end({.while_sending = true});
                else if (!self->has_ended_)
                    self->events_.sent();
            });
    }

    void close() override {
        was_closed_here_ = true;
        error_code ignored;
        socket_.next_layer().close(ignored);  // the read that waits tells of the end
    }

private:
    // Everything lands in the same buffer and is overwritten. The reading is still needed, for the
    // pings and to learn that the connection has ended.
    void read() {
        socket_.async_read_some(
            asio::buffer(dropped_), [self = shared_from_this()](error_code error, std::size_t) {
                if (!error) return self->read();
                const bool is_orderly =
                    error == websocket::error::closed || error == asio::error::eof || self->was_closed_here_;
                self->end({.error = is_orderly ? std::nullopt : std::optional(error.message())});
            });
    }

    void end(const Ending& ending) {
        // A read and a write can both fail on one connection. The first to arrive is reported; the
        // events must not be used after that, for the client they point to may be gone.
        if (std::exchange(has_ended_, true)) return;
        close();
        events_.ended(ending);
    }

    // Declared before the stream, so it is given up only after the socket has been destroyed.
    Guests::Place place_;
    websocket::stream<tcp::socket, false> socket_;
    std::array<char, 4096> dropped_{};
    Events events_;
    bool was_closed_here_ = false, has_ended_ = false;
};

}

void accept_web_socket(tcp::socket socket, Guests::Place place, const HttpMessage& upgrade,
                       std::function<void(std::shared_ptr<WebSocket>)> opened) {
    // The object must be made as a shared pointer, because accept asks for one to itself. This one
    // is gone after the line, and the pending handshake keeps the object alive.
    std::make_shared<Upgraded>(std::move(socket), std::move(place))->accept(upgrade, std::move(opened));
}

}
