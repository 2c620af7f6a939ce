#pragma once
#include "acc_track.h"
#include "byte_writer.h"
#include "game.h"
#include "udp_server.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace simulator {

// The broadcasting server of Assetto Corsa Competizione. It tells registered clients of the session and every
// car, and obeys them.
class AccBroadcast {
public:
    AccBroadcast(std::uint16_t port, std::string password) : server_(port), password_(std::move(password)) {}

    void answer();                                 // whatever has arrived
    void send(const Moment& moment, int session);  // ten times a second
    void send_session(const Moment& moment, int session);
    void send_car(const Moment& moment, int car) const;
    void send_event(const Happening& happening);
    void send_to_all(std::span<const std::byte> datagram) const;

    [[nodiscard]] std::uint16_t port() const { return server_.port(); }
    std::vector<std::vector<std::byte>> received;  // all that ever came
    std::int32_t focused_car = -1;
    std::string camera_set = "Drivable", camera = "Cockpit", hud_page = "Basic HUD";
    bool is_read_only =
        false;                 // as with a command password: it registers clients, and ignores their commands
    std::string first_driver;  // another name for car 0
    AccTrack track = acc_spa;
    std::function<void(std::span<const std::byte>)> on_command;  // for the camera, the display or a replay

private:
    struct Replay {
        double start, length, begun_at;  // ms; s
    };
    void obey(const UdpServer::Letter& letter);
    void enrol(const UdpServer::Letter& letter);
    void send_entries(UdpAddress to) const;
    void send_track(UdpAddress to, std::int32_t connection) const;

    UdpServer server_;
    std::string password_;
    std::map<std::int32_t, UdpAddress> clients_;  // by connection
    std::int32_t next_connection_ = 5;
    std::size_t cars_ = 0;
    std::optional<int> first_session_;  // from which it counts
    double time_ = 0;
    std::optional<Replay> replay_;
};

}
