#pragma once
#include "broadcast/server/http.h"
#include "names/games.h"
#include "telemetry/shared/refusals.h"

#include <array>
#include <atomic>
#include <deque>
#include <list>

namespace telemetry {
struct TelemetryData;
}

namespace broadcast {

struct Connections {
    std::uint64_t broadcast_capacity = 0, websocket_connections = 0;
};
constexpr auto description(Of<Connections>) {
    return record("Connections", field<&Connections::broadcast_capacity>(),
                  field<&Connections::websocket_connections>());
}

[[nodiscard]] std::string build_telemetry_ws_message(names::GameKind game,
                                                     const telemetry::TelemetryData& frame);

// Frames and feeds, to every client of /ws. A message becomes text once; a client that reads too slowly loses
// its oldest, and holds up nobody. All but `has_listeners` belongs to the server's thread.
class Stream {
public:
    explicit Stream(const Clock& clock) : clock_(clock) {}
    [[nodiscard]] bool has_listeners() const { return has_listeners_; }

    void send_frame(names::GameKind game, const telemetry::TelemetryData& frame);
    void send_feeds(std::string_view json);
    void close_clients(const std::function<bool(const Peer&)>& is_unwanted);

    [[nodiscard]] Response ws_handler(const Request& request);
    [[nodiscard]] Response ws_lan_handler(const Request& request);
    [[nodiscard]] Connections connections() const;

private:
    enum Kind : std::uint8_t { frames, feeds };
    struct Backlog {
        std::deque<WebSocket::Text> texts;
        std::uint64_t lost = 0;  // since the log last told of it
        std::uint64_t told = 0;
    };
    struct Client {
        std::uint64_t id = 0;  // how many were connected with it: two may have the same
        Peer peer;
        std::shared_ptr<WebSocket> socket;
        std::array<Backlog, 2> backlogs = {};
        Kind last_sent = feeds;
        bool is_sending = true;  // the greeting
    };

    std::optional<Response> turn_away(const Request& request);
    void admit(const Peer& peer, std::shared_ptr<WebSocket> socket);
    void dismiss(std::list<Client>::iterator client, const WebSocket::Ending& ending);
    void send_to_all(Kind kind, std::string text);
    static void send_next(Client& client);

    const Clock& clock_;
    telemetry::Refusals refused_, pings_;
    std::list<Client> clients_;
    std::uint64_t ws_connections_ = 0;  // those of /ws/lan as well
    std::atomic<bool> has_listeners_ = false;
};

}
