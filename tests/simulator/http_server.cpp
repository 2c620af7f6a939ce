/*
 * Serves HTTP on the loopback address from one thread of its own. Each connection has its request
 * read and recorded, respond_ asked and the answer sent before the next is accepted, so answers do
 * not overlap and respond_ runs on that thread. Delays, slow sending and broken-off answers are
 * played as the answer says, and the sleeps in them end when the server is destroyed.
 */
#include "http_server.h"

#include "base/numbers.h"
#include "base/text.h"
#include "base/threads.h"
#include "platform/opened_socket.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/write.hpp>
#include <fmt/core.h>

#include <algorithm>
#include <array>

namespace simulator {

namespace asio = boost::asio;
using asio::ip::tcp;

namespace {

// With its body, when it says how long that is
std::string read_request(tcp::socket& peer) {
    constexpr std::string_view length_header = "content-length:", end_of_headers = "\r\n\r\n";
    std::string text;
    std::size_t expected = std::string::npos;
    std::array<char, 4096> piece{};
    // The length is unknown until the headers end. With 100 bytes of headers, 4 that close them
    // and a body of 20, reading goes on to 124; without a length 104 are enough. A connection that
    // ends sooner gives what came.
    while (text.size() < expected) {
        boost::system::error_code error;
        text.append(piece.data(), peer.read_some(asio::buffer(piece), error));
        if (error) break;
        const std::size_t headers = text.find(end_of_headers);
        if (expected != std::string::npos || headers == std::string::npos) continue;
        expected = headers + end_of_headers.size();
        for (const std::string_view line : split(std::string_view(text).substr(0, headers), '\n'))
            if (lower_ascii(line).starts_with(length_header))
                expected += number_from<std::size_t>(trim(line.substr(length_header.size()))).value_or(0);
    }
    return text;
}

}

struct HttpServer::Door {
    asio::io_context io;
    tcp::acceptor acceptor;
    HttpServer& server;

    Door(std::uint16_t port, HttpServer& of)
        : acceptor(io, tcp::endpoint(asio::ip::address_v4::loopback(), port)), server(of) {
        platform::close_on_exec(acceptor.native_handle());
    }
    void open(const std::stop_token& stop) {
        acceptor.async_accept([this, &stop](const boost::system::error_code& error, tcp::socket peer) {
            if (error) return;
            platform::close_on_exec(peer.native_handle());
            serve(peer, stop);
            // The next connection is awaited from here on; this also keeps io.run from returning.
            open(stop);
        });
    }
    void serve(tcp::socket& peer, const std::stop_token& stop) const;
};

HttpServer::HttpServer(std::uint16_t port, Respond respond)
    : respond_(std::move(respond)),
      door_(std::make_unique<Door>(port, *this)),
      port_(door_->acceptor.local_endpoint().port()),
      thread_([this](const std::stop_token& stop) {
          door_->open(stop);
          door_->io.run();
      }) {}

HttpServer::~HttpServer() {
    // The first stop wakes an answer that sleeps, the second ends the loop; the door has to
    // outlive the thread, hence the join.
    thread_.request_stop();
    door_->io.stop();
    thread_.join();
}

void HttpServer::Door::serve(tcp::socket& peer, const std::stop_token& stop) const {
    const std::string request = read_request(peer);
    const auto line = split(std::string_view(request).substr(0, request.find('\r')), ' ');
    if (line.size() < 2) return;
    server.requests.lock()->push_back(request);
    const Answer answer = server.respond_(std::string(line[1]));
    if (answer.after.count() > 0 && !sleep_unless_stopped(stop, answer.after)) return;
    const std::string text =
        fmt::format("HTTP/1.1 {} -\r\nContent-Length: {}\r\nConnection: close\r\n{}\r\n{}", answer.status,
                    answer.body.size(), answer.header.empty() ? "" : answer.header + "\r\n", answer.body);
    // The announced length stays whole: of a body of 100 with 30 missing, 70 are sent.
    const std::string_view sent = std::string_view(text).substr(0, text.size() - answer.missing);
    // Headers count too: 2500 bytes go as 1024, 1024 and 452, with two waits.
    const std::size_t piece = answer.every_kilobyte.count() > 0 ? 1024 : sent.size();
    for (std::size_t at = 0; at < sent.size(); at += piece) {
        if (at > 0 && !sleep_unless_stopped(stop, answer.every_kilobyte)) return;
        boost::system::error_code ignored;
        asio::write(peer, asio::buffer(sent.substr(at, piece)), ignored);
    }
}

}
