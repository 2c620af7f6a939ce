#include "platform/user_socket.h"

#include "base/threads.h"

#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>
#include <optional>

namespace platform {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;

constexpr std::size_t longest_message = 64 * 1024;
constexpr milliseconds longest_wait = 5s;

class Handle {
public:
    explicit Handle(int number) : number_(number) {}
    Handle(Handle&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    Handle& operator=(Handle&&) = delete;
    ~Handle() {
        if (number_ >= 0) close(number_);
    }
    operator int() const { return number_; }  // NOLINT(google-explicit-constructor): the system's own type

private:
    int number_;
};

std::optional<sockaddr_un> address_of(const std::filesystem::path& socket) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    if (socket.native().size() >= sizeof address.sun_path) return std::nullopt;
    std::memcpy(address.sun_path, socket.c_str(), socket.native().size());
    return address;
}

template <class Call>
bool with_address(const sockaddr_un& address, int handle, Call call) {
    return call(handle, reinterpret_cast<const sockaddr*>(&address), socklen_t{sizeof address}) == 0;
}

bool wait_for(int handle, short what, Instant until) {
    const auto left = std::chrono::ceil<milliseconds>(until - std::chrono::steady_clock::now());
    pollfd wanted{.fd = handle, .events = what, .revents = 0};
    return left > 0ms && poll(&wanted, 1, static_cast<int>(left.count())) > 0;
}

bool same_user(int peer) {
    ucred who{};
    socklen_t size = sizeof who;
    return getsockopt(peer, SOL_SOCKET, SO_PEERCRED, &who, &size) == 0 && who.uid == getuid();
}

std::optional<std::string> read_message(int peer) {
    const Instant until = std::chrono::steady_clock::now() + longest_wait;
    std::string message;
    std::array<char, 4096> piece{};
    while (wait_for(peer, POLLIN, until)) {
        const ssize_t size = recv(peer, piece.data(), piece.size(), MSG_DONTWAIT);
        if (size == 0) return message;
        if (size < 0) return std::nullopt;
        message.append(piece.data(), static_cast<std::size_t>(size));
        if (message.size() > longest_message) return std::nullopt;
    }
    return std::nullopt;
}

}

Delivery send_message(const std::filesystem::path& socket, std::string_view message, milliseconds limit) {
    using enum Delivery;
    const auto address = address_of(socket);
    const Handle peer(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    if (!address || peer < 0) return unheard;
    if (!with_address(*address, peer, connect))
        return errno == EAGAIN ? unanswered : unheard;  // so many wait there already
    const Instant until = std::chrono::steady_clock::now() + limit;
    while (!message.empty()) {
        if (!wait_for(peer, POLLOUT, until)) return unanswered;
        const ssize_t size = send(peer, message.data(), message.size(), MSG_NOSIGNAL);
        if (size < 0) return unheard;
        message.remove_prefix(static_cast<std::size_t>(size));
    }
    shutdown(peer, SHUT_WR);
    if (!wait_for(peer, POLLIN, until)) return unanswered;
    char answer = 0;
    return recv(peer, &answer, 1, 0) == 1 ? answered : unheard;
}

Result<std::jthread> hear_messages(const std::filesystem::path& socket, Hear hear) {
    const auto address = address_of(socket);
    Handle door(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    unlink(socket.c_str());  // what a crash left behind
    if (!address || door < 0 || !with_address(*address, door, bind) || listen(door, 8) != 0)
        return fail("{}: {}", socket.string(), std::strerror(address ? errno : ENAMETOOLONG));
    return start_thread("second-starts", [door = std::make_shared<Handle>(std::move(door)),
                                          hear = std::move(hear)](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            if (!wait_for(*door, POLLIN, std::chrono::steady_clock::now() + 500ms)) continue;
            const auto peer = std::make_shared<Handle>(accept4(*door, nullptr, nullptr, SOCK_CLOEXEC));
            if (*peer < 0 || !same_user(*peer)) continue;
            if (auto message = read_message(*peer))
                hear(std::move(*message), [peer] { send(*peer, "!", 1, MSG_NOSIGNAL | MSG_DONTWAIT); });
        }
    });
}

}
