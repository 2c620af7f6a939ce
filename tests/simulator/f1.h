#pragma once
#include "game.h"
#include "telemetry/f1/layout.h"
#include "udp_server.h"

namespace simulator {

// Sends what an F1 game does at its highest rate, in any of its formats.
class F1 final : public Game {
public:
    explicit F1(std::uint16_t port, telemetry::f1::Format format = telemetry::f1::Format::f1_25)
        : port_(port), format_(format) {}

    void publish(const Moment& moment, Screen screen) override;
    void announce(const Happening&) override {}
    void begin_session() override { ++session_; }

private:
    void send_packets(const Moment& moment);
    void send(const std::vector<std::byte>& datagram) const;

    UdpServer socket_{0};
    std::uint16_t port_;
    telemetry::f1::Format format_;
    std::uint64_t session_ = 77;
    std::uint32_t frame_ = 0;
    double time_ = -1;  // of the last moment
};

}
