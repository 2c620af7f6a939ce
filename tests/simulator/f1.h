#pragma once
#include "f1_cars.h"
#include "game.h"
#include "udp_server.h"

#include <set>

namespace simulator {

// Sends what an F1 game does at its highest rate, in any of its formats. It is silent in a pause, in its
// menus and, 0.1 s behind the player's last line, until another session begins.
class F1 final : public Game {
public:
    explicit F1(std::uint16_t port, F1Packet::Format format = F1Packet::Format::f1_25)
        : port_(port), format_(format) {}

    void publish(const Moment& moment, Screen screen) override;
    void announce(const Happening& happening) override;
    void begin_session() override;
    void restart() override { begin_session(); }  // which is another one for this game

private:
    [[nodiscard]] F1Packet session_packet(const Moment& moment) const;
    void follow_time(const Moment& moment);
    void send_packets(const Moment& moment);
    void send_cars(const Moment& moment, bool damage, bool now_and_then);
    void send_history(const Moment& moment);
    void end_session(const Moment& moment);
    void leave_car(const Moment& moment);
    void send_event(const Moment& moment, std::string_view code);
    void send(F1Packet packet, const Moment& moment, std::optional<std::uint64_t> session = {});

    UdpServer socket_{0};
    std::uint16_t port_;
    F1Packet::Format format_;
    std::uint64_t session_ = 77;
    std::uint32_t packets_ = 0;
    double time_ = -1;  // of the last moment
    Screen screen_ = Screen::driving;
    std::optional<double> home_at_;  // the player
    bool is_over_ = false;
    std::vector<std::vector<F1Lap>> driven_;  // of each car
    std::set<int> crashed_, penalized_;
};

}
