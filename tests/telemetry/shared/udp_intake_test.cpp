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

TEST(UdpIntake, the_game_of_this_machine_wins_and_keeps_its_place) {
    constexpr const char *console = "127.0.0.2", *neighbour = "127.0.0.3", *own = "127.0.0.1";
    auto socket = platform::UdpSocket::on_port(0);
    ASSERT_TRUE(socket);
    const std::uint16_t port = socket->own_port();
    UdpIntake intake(*std::move(socket),
                     [&](std::uint32_t address) { return address == ntohl(inet_addr(own)); });
    ManualClock clock;
    const auto heard = [&] {
        std::string text;
        EXPECT_TRUE(intake.drain(clock.now(), [&](auto datagram) {
            text.append(reinterpret_cast<const char*>(datagram.data()), datagram.size());
            return datagram.size() == 1;  // else it is none of the game's
        }));
        return text;
    };
    send_from(neighbour, port, "??");
    send_from(console, port, "a");
    send_from(neighbour, port, "b");
    send_from(console, port, "c");
    EXPECT_EQ(heard(), "??ac");
    clock.advance(9min);
    send_from(neighbour, port, "d");
    EXPECT_EQ(heard(), "") << "the console is paused";
    clock.advance(1min);
    send_from(neighbour, port, "e");
    send_from(console, port, "f");
    EXPECT_EQ(heard(), "e");

    send_from(own, port, "g");
    send_from(neighbour, port, "h");
    EXPECT_EQ(heard(), "g");
    clock.advance(1h);
    send_from(neighbour, port, "i");
    EXPECT_EQ(heard(), "") << "the own game is paused";
}

}
