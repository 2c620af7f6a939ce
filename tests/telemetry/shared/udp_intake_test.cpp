/*
 * Sends real datagrams over loopback to an intake and checks whose are let through. The intake
 * follows one sender at a time, prefers this machine, and lets another take over after a long
 * silence. Silence is measured on the hand-moved clock, while hears_game waits in real time.
 */
#include "telemetry/shared/udp_intake.h"

#include "simulator/udp_server.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace std::chrono_literals;

namespace {

// Another machine, as far as its address goes
void send_from(std::uint32_t host, std::uint16_t port, const std::string& text) {
    simulator::UdpServer(0, host).send({.port = port}, std::as_bytes(std::span(text)));
}

constexpr std::uint32_t console = 0x7F000002, neighbour = 0x7F000003, own = 0x7F000001;

struct Listening : testing::Test {
    // What of it is heard
    std::string heard() {
        std::string text;
        // The text is collected before the verdict, so datagrams that are not the game's show up
        // in the result too.
        EXPECT_TRUE(intake->drain(clock.now(), [&](auto datagram) {
            text.append(reinterpret_cast<const char*>(datagram.data()), datagram.size());
            return datagram.size() == 1;  // else it is none of the game's
        }));
        return text;
    }
    // Can be called again within a test: the new intake replaces the old one and forgets whom it
    // followed. Port 0 lets the system choose a free one, which is why it is read back.
    void listen() {
        auto socket = platform::UdpSocket::on_port(0);
        ASSERT_TRUE(socket);
        port = socket->own_port();
        intake.emplace(
            *std::move(socket), [this] { return runs_here.load(); },
            [](std::uint32_t address) { return address == own; });
    }

    std::atomic<bool> runs_here = false;
    std::uint16_t port = 0;
    std::optional<UdpIntake> intake;
    ManualClock clock;
};

TEST_F(Listening, the_game_of_this_machine_wins_and_keeps_its_place) {
    listen();
    send_from(neighbour, port, "??");
    send_from(console, port, "a");
    send_from(neighbour, port, "b");
    send_from(console, port, "c");
    EXPECT_EQ(heard(), "??ac");
    clock.advance(9min);
    send_from(neighbour, port, "d");
    EXPECT_EQ(heard(), "") << "the console is paused";
    // Ten minutes of silence in all free the place, and now the console is the one turned away.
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

TEST_F(Listening, what_came_while_the_loop_was_held_up_is_not_lost) {
    listen();
    constexpr std::size_t half_a_second = 150;
    // All 195,000 bytes have to wait in the socket, as nothing is drained until the last is sent.
    for (std::size_t i = 0; i < half_a_second; ++i) send_from(own, port, std::string(1'300, '?'));
    EXPECT_EQ(heard().size(), half_a_second * 1'300);
}

TEST_F(Listening, while_the_game_runs_here_nobody_else_is_taken_for_it) {
    runs_here = true;
    listen();
    send_from(neighbour, port, "a");
    EXPECT_FALSE(intake->hears_game(20ms));
    send_from(neighbour, port, "b");
    EXPECT_EQ(heard(), "");
    send_from(neighbour, port, "c");
    send_from(own, port, "d");
    EXPECT_TRUE(intake->hears_game(1s));

    runs_here = false;  // he plays on his console now
    listen();
    send_from(console, port, "e");
    EXPECT_TRUE(intake->hears_game(1s));
    send_from(console, port, "f");
    // The "e" was used up by hears_game, so it does not appear here.
    EXPECT_EQ(heard(), "f");

    runs_here = true;  // the look at the machine takes its time
    const auto is_heard = [&] {
        std::this_thread::sleep_for(1ms);
        clock.advance(1s);
        send_from(console, port, "g");
        return heard() == "g";
    };
    // The change is noticed some time later, so this tries until the console is no longer heard.
    // The limit makes the test fail instead of running forever.
    for (int tries = 0; is_heard(); ++tries) ASSERT_LT(tries, 5'000);
}

}
