/*
 * Sends telemetry frames and overlay data to the connected WebSocket clients. A message is made
 * into JSON once and shared by pointer between the clients' backlogs, of which a client has one
 * for each kind. A client has one write under way at most: a new message starts it when the client
 * is idle, and the socket's sent event then fetches the next until both backlogs are empty. A
 * client enters through admit, once its handshake is over, and leaves through dismiss, when its
 * socket tells of the end.
 */
#include "broadcast/server/stream.h"

#include "base/log.h"
#include "broadcast/log_text.h"
#include "broadcast/server/request_guards.h"
#include "names/raceroom_cars.h"
#include "telemetry/frame/telemetry_data.h"

namespace broadcast {
namespace {

struct Channel {
    std::size_t capacity;
    std::string_view name;
};
// Indexed by Stream::Kind, so the order must stay frames, feeds. Both spans assume the same pace:
// 256 in 8 s and 64 in 2 s are 32 messages a second.
constexpr std::array<Channel, 2> channels{{{256, "telemetry"}, {64, "overlay data"}}};  // 8 s and 2 s

// The JSON goes in as it is, so it must be valid already, and the type is not escaped. Type
// "status" with data {} gives {"type":"status","data":{}}.
std::string message(std::string_view type, std::string_view json) {
    return fmt::format(R"({{"type":"{}","data":{}}})", type, json);
}

WebSocket::Text shared(std::string text) { return std::make_shared<const std::string>(std::move(text)); }

}

// The frame is const and is copied only if the gear has to change; otherwise it is written out
// directly.
std::string build_telemetry_ws_message(names::GameKind game, const telemetry::TelemetryData& frame) {
    const auto gear = names::normalize_truck_gear(game, frame.car, frame.gear);
    if (gear == frame.gear) return message("telemetry", to_json(frame));
    telemetry::TelemetryData truck = frame;
    truck.gear = gear;
    return message("telemetry", to_json(truck));
}

void Stream::send_frame(names::GameKind game, const telemetry::TelemetryData& frame) {
    send_to_all(frames, build_telemetry_ws_message(game, frame));
}

void Stream::send_feeds(std::string_view json) { send_to_all(feeds, message("overlay_data", json)); }

void Stream::send_to_all(Kind kind, std::string text) {
    const WebSocket::Text for_all = shared(std::move(text));
    for (Client& client : clients_) {
        Backlog& backlog = client.backlogs[kind];
        // One comes in at a time and one goes out first when it is full, so equality is enough to
        // keep the size at the capacity. A text that is being written has left the backlog and is
        // not dropped.
        if (backlog.texts.size() == channels[kind].capacity) {
            backlog.texts.pop_front();
            ++backlog.lost;
        }
        backlog.texts.push_back(for_all);
        // A busy client is left alone: its sent event comes back to send_next. A second write
        // before the first has ended is not allowed on the socket.
        if (!client.is_sending) send_next(client);
    }
}

// The two kinds take turns, so that neither starves the other.
void Stream::send_next(Client& client) {
    // After a frame it is the feeds' turn, unless none waits; then frames go on. If both are
    // empty, the kind is the last one sent, whose empty backlog marks the client as idle.
    const Kind other = client.last_sent == frames ? feeds : frames;
    const Kind kind = client.backlogs[other].texts.empty() ? client.last_sent : other;
    Backlog& backlog = client.backlogs[kind];
    client.is_sending = !backlog.texts.empty();
    if (!client.is_sending) return;
    // Each line needs more than twice the loss of the line before. If losses come one by one,
    // lines follow after 1, then 3 more, then 7 more. Each kind counts for itself.
    if (backlog.lost > 2 * backlog.told) {  // one that is always too slow would fill the log
        backlog.told = std::exchange(backlog.lost, 0);
        log_info("[OVERLAY SERVER] Client {} lagged {} {} messages", client.id, backlog.told,
                 channels[kind].name);
    }
    client.last_sent = kind;
    client.socket->send(std::move(backlog.texts.front()));
    backlog.texts.pop_front();
}

// Only closes the sockets. The clients stay in the list until dismiss is told of each end, so the
// loop does not change what it walks over.
void Stream::close_clients(const std::function<bool(const Peer&)>& is_unwanted) {
    for (const Client& client : clients_)
        if (is_unwanted(client.peer)) client.socket->close();
}

std::optional<Response> Stream::turn_away(const Request& request) {
    auto refusal = refuse_upgrade(request);
    if (refusal && refusal->status == 403)
        if (const auto count = refused_.count(clock_.now()))
            log_info("[OVERLAY] Rejected WebSocket upgrade from origin Some({}) ({} rejected)",
                     json_quoted(for_log(request.header("Origin").value_or(""))), *count);
    return refusal;
}

// Nobody is admitted yet: the callback does that when it is handed the socket. The peer is copied,
// because the request may be gone by then.
Response Stream::ws_handler(const Request& request) {
    return turn_away(request).value_or(
        Response{.upgraded = [this, peer = request.peer](auto socket) { admit(peer, std::move(socket)); }});
}

void Stream::admit(const Peer& peer, std::shared_ptr<WebSocket> socket) {
    const std::uint64_t id = ++ws_connections_;
    log_info("[OVERLAY SERVER] WebSocket client connected (id: {}, total: {})", id, ws_connections_);
    // A list, because the events below keep this iterator: it stays valid while other clients come
    // and go.
    const auto client = clients_.insert(clients_.end(), {id, peer, std::move(socket)});
    has_listeners_ = true;
    // Listen before the greeting is sent, or its sent event would have nowhere to go. The client
    // starts out as sending, so frames that arrive meanwhile queue behind the greeting.
    client->socket->listen(
        {.sent = [client] { send_next(*client); },
         .pinged =
             [this, id] {
                 if (const auto count = pings_.count(clock_.now()))
                     log_info("[OVERLAY SERVER] Received ping from client {} ({} pings)", id, *count);
             },
         .ended = [this, client](const WebSocket::Ending& ending) { dismiss(client, ending); }});
    const std::string greeting = fmt::format("Connected to the Corvex telemetry stream (client #{})", id);
    client->socket->send(shared(message("status", R"({"message":)" + json_quoted(greeting) + "}")));
}

void Stream::dismiss(std::list<Client>::iterator client, const WebSocket::Ending& ending) {
    // Copied first, since the erase below destroys the client and the log still needs its id.
    const std::uint64_t id = client->id;
    if (ending.error) log_info("[OVERLAY SERVER] WebSocket error for client {}: {}", id, *ending.error);
    log_info("[OVERLAY SERVER] {}_task completed for client {}: Ok(())",
             ending.while_sending ? "send" : "recv", id);
    clients_.erase(client);
    has_listeners_ = !clients_.empty();
    log_info("[OVERLAY SERVER] WebSocket client disconnected (id: {}, remaining: {})", id, --ws_connections_);
}

// The door of a relay that this program does not have.
Response Stream::ws_lan_handler(const Request& request) {
    const auto dismiss_at_once = [this](const std::shared_ptr<WebSocket>& socket) {
        log_info("[OVERLAY SERVER] /ws/lan client connected (id: {})", ++ws_connections_);
        // A bare pointer, because the socket keeps these events itself: a shared one would make it
        // own itself and stay alive. The client is not in clients_, so it gets the one message, is
        // closed once that is sent, and is counted until its end.
        socket->listen({.sent = [own = socket.get()] { own->close(); },
                        .pinged = [] {},
                        .ended = [this](const WebSocket::Ending&) { --ws_connections_; }});
        socket->send(
            shared(R"({"type":"error","message":"LAN proxy not active. Start a proxy connection first."})"));
    };
    return turn_away(request).value_or(Response{.upgraded = dismiss_at_once});
}

Connections Stream::connections() const { return {channels[frames].capacity, ws_connections_}; }

}
