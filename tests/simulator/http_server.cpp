#include "http_server.h"

#include "base/numbers.h"
#include "base/text.h"
#include "base/threads.h"

#include <fmt/core.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <system_error>

namespace simulator {
namespace {

// With its body, when it says how long that is
std::string read_request(int peer) {
    constexpr std::string_view length_header = "content-length:", end_of_headers = "\r\n\r\n";
    std::string text;
    std::size_t expected = std::string::npos;
    std::array<char, 4096> piece{};
    while (text.size() < expected) {
        const ssize_t size = recv(peer, piece.data(), piece.size(), 0);
        if (size <= 0) break;
        text.append(piece.data(), static_cast<std::size_t>(size));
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

HttpServer::HttpServer(std::uint16_t port, Respond respond)
    : respond_(std::move(respond)), door_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    const int yes = 1;
    setsockopt(door_, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    if (bind(door_, reinterpret_cast<const sockaddr*>(&address), size) != 0 || listen(door_, 16) != 0)
        throw std::system_error(errno, std::generic_category(), "port " + std::to_string(port));
    getsockname(door_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    thread_ = std::jthread([this](const std::stop_token& stop) {
        for (int peer = accept(door_, nullptr, nullptr); peer >= 0; peer = accept(door_, nullptr, nullptr)) {
            serve(peer, stop);
            close(peer);
        }
    });
}

HttpServer::~HttpServer() {
    thread_.request_stop();
    shutdown(door_, SHUT_RDWR);
    thread_.join();
    close(door_);
}

void HttpServer::serve(int peer, const std::stop_token& stop) {
    const std::string request = read_request(peer);
    const auto line = split(std::string_view(request).substr(0, request.find('\r')), ' ');
    if (line.size() < 2) return;
    requests.lock()->push_back(request);
    const Answer answer = respond_(std::string(line[1]));
    if (answer.after.count() > 0 && !sleep_unless_stopped(stop, answer.after)) return;
    const std::string text =
        fmt::format("HTTP/1.1 {} -\r\nContent-Length: {}\r\nConnection: close\r\n{}\r\n{}", answer.status,
                    answer.body.size(), answer.header.empty() ? "" : answer.header + "\r\n", answer.body);
    const std::string_view sent = std::string_view(text).substr(0, text.size() - answer.missing);
    const std::size_t piece = answer.every_kilobyte.count() > 0 ? 1024 : sent.size();
    for (std::size_t at = 0; at < sent.size(); at += piece) {
        if (at > 0 && !sleep_unless_stopped(stop, answer.every_kilobyte)) return;
        send(peer, sent.data() + at, std::min(piece, sent.size() - at), MSG_NOSIGNAL);
    }
}

}
