#include "telemetry/shared/udp_intake.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace telemetry;
using namespace std::chrono_literals;

namespace {

sockaddr_in address(const char* host, std::uint16_t port) {
    return {.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {inet_addr(host)}, .sin_zero = {}};
}

// Another machine, as far as its address goes
void send_from(const char* host, std::uint16_t port, const std::string& text) {
    const int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
    const sockaddr_in from = address(host, 0), to = address("127.0.0.1", port);
    ASSERT_EQ(bind(socket, reinterpret_cast<const sockaddr*>(&from), sizeof from), 0);
    sendto(socket, text.data(), text.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    close(socket);
}

TEST(UdpIntake, listens_to_one_game_until_it_falls_silent) {
    auto socket = platform::UdpSocket::on_port(0);
    ASSERT_TRUE(socket);
    const std::uint16_t port = socket->own_port();
    UdpIntake intake(*std::move(socket));
    ManualClock clock;
    const auto heard = [&] {
        std::string text;
        EXPECT_TRUE(intake.drain(clock.now(), [&](auto datagram) {
            text.append(reinterpret_cast<const char*>(datagram.data()), datagram.size());
            return datagram.size() == 1;  // else it is none of the game's
        }));
        return text;
    };
    send_from("127.0.0.2", port, "??");
    send_from("127.0.0.3", port, "a");
    send_from("127.0.0.2", port, "b");
    send_from("127.0.0.3", port, "c");
    EXPECT_EQ(heard(), "??ac");
    clock.advance(2900ms);
    send_from("127.0.0.2", port, "d");
    EXPECT_EQ(heard(), "");
    clock.advance(100ms);
    send_from("127.0.0.2", port, "e");
    send_from("127.0.0.3", port, "f");
    EXPECT_EQ(heard(), "e");
}

}
