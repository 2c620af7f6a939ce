/*
 * Joins the HTTP server, the routes, the stream and the PIN guard into one server, and starts,
 * stops and restarts it as the settings say. A request passes through serve: its route is found,
 * the handler turns it into work, the caller is checked, and the work runs in the route's lane and
 * replies. Code on other threads reaches the stream's clients by posting to the HTTP server's
 * thread. One lock lets a single start or restart go on at a time, and the status keeps how it
 * ended.
 */
#include "broadcast/server/stream_server.h"

#include "base/log.h"
#include "broadcast/camera/camera_control.h"
#include "broadcast/race_control/endpoints.h"
#include "platform/network_addresses.h"
#include "settings/settings_store.h"

namespace broadcast {
namespace {

void log_addresses(std::uint16_t port, bool bind_lan) {
    const auto addresses = bind_lan ? platform::lan_ipv4_addresses() : std::vector<std::string>{"127.0.0.1"};
    log_info("[OVERLAY SERVER] Running! Access at:");
    for (const std::string& address : addresses) log_info("  http://{}:{}/", address, port);
    log_info("  WebSocket telemetry: ws://{}:{}/ws", addresses.front(), port);
    log_info("[OVERLAY SERVER] Camera control: http://{}:{}/broadcast/camera_control", addresses.front(),
             port);
}

std::string address_for(bool bind_lan) { return bind_lan ? "0.0.0.0" : "127.0.0.1"; }

// Wraps the reply, so that errors, refusals and results get these headers alike and serve need not
// think of them. They are added after the response's own and replace none.
Reply with_headers(Reply reply, Headers headers) {
    return [reply = std::move(reply), headers = std::move(headers)](Response response) {
        response.headers.insert(response.headers.end(), headers.begin(), headers.end());
        reply(std::move(response));
    };
}

}

StreamServer::StreamServer(StreamServerParts parts)
    : parts_(parts),
      http_([this](const Request& request, Reply reply) {
          // The headers are worked out here, while the request is at hand: the reply may be called
          // later, from a thread of a lane.
          serve(request, with_headers(std::move(reply), cors_headers(request)));
      }),
      stream_(parts.clock),
      pin_guard_(parts.settings, parts.clock),
      state_(parts.pages, stream_, pin_guard_, parts.race_control, parts.camera, parts.commentary) {
    // A page asks for its units whenever it connects again, and it does so within a second.
    units_watch_ = parts.settings.subscribe(
        [this, known = parts.settings.get()->ui.units](const settings::SettingsChange&) mutable {
            // This hears of every change to the settings. It remembers the last units and stops if
            // they are the same; otherwise any change would cut off all pages.
            const auto units = parts_.settings.get()->ui.units;
            if (std::exchange(known, units) == units) return;
            http_.post([this] { stream_.close_clients([](const Peer&) { return true; }); });
        });
}

// Shut down while the other members still live: its callbacks hold this object and reach the
// stream, the PIN guard and the pools.
StreamServer::~StreamServer() { http_.shut_down(); }

// ---- start and restart ------------------------------------------------------------------------------------

void StreamServer::start_overlay_server() {
    const std::lock_guard one_at_a_time(restarting_);
    // Read with the lock held, so that a call that had to wait acts on the settings as they are
    // now.
    const settings::OverlayServerConfig config = parts_.settings.get()->ui.overlay_server;
    if (parts_.edition != names::Edition::broadcast)
        log_info("[OVERLAY SERVER] Skipped (Lumora mode - overlay server is broadcast-only)");
    else if (!config.enabled)
        log_info("[OVERLAY SERVER] Disabled in settings");
    else
        std::ignore = listen(config.port, config.bind_lan, false);  // logged, and kept in the status
}

Result<> StreamServer::restart_overlay_server() {
    if (parts_.edition != names::Edition::broadcast) {
        log_info("[OVERLAY SERVER] Restart ignored (Lumora mode - overlay server is broadcast-only)");
        return {};
    }
    const std::lock_guard one_at_a_time(restarting_);
    const settings::OverlayServerConfig config = parts_.settings.get()->ui.overlay_server;
    stop();
    // Stopping ends the listening, not the open sockets, so those that the new settings shut out
    // are closed here. Switched off, that is all of them; with bind_lan gone, those from other
    // machines, while a page on this one stays connected.
    http_.post([this, on = config.enabled, lan = config.bind_lan] {
        stream_.close_clients([&](const Peer& peer) { return !on || (!lan && !peer.is_this_machine); });
    });
    if (config.enabled) return listen(config.port, config.bind_lan, true);
    log_info("[OVERLAY SERVER] Server disabled in settings, not starting");
    return {};
}

void StreamServer::listen_if_port_is_free() {
    const std::lock_guard one_at_a_time(restarting_);
    // Only a failed bind leaves an error in the status. While the server runs, or after it was
    // stopped or disabled, there is none and nothing is tried.
    const OverlayServerStatus refused = status();
    // Tried first without a word to the log, which would be full of it by the evening's end
    if (refused.error && http_.listen(address_for(refused.bind_lan), refused.port))
        std::ignore = listen(refused.port, refused.bind_lan, true);
}

void StreamServer::stop() {
    if (status().running) log_info("[OVERLAY SERVER] Shutting down gracefully");
    http_.stop_listening();
    parts_.camera.stop_processor();
    // Clears the error too, or listen_if_port_is_free would start a server that has been switched
    // off.
    status_.set(OverlayServerStatus{});
}

// The caller must hold restarting_, as the three callers do.
Result<> StreamServer::listen(std::uint16_t port, bool bind_lan, bool is_restart) {
    log_info("[OVERLAY SERVER] Starting on port {}", port);
    // Limits and camera are made ready before the port opens, so that the first request already
    // finds them.
    parts_.race_control.apply_configured_limits();
    parts_.camera.start_processor(is_restart);
    log_info("[OVERLAY SERVER] Camera control enabled");
    const std::string address = address_for(bind_lan);
    const Result<std::uint16_t> bound = http_.listen(address, port);
    if (!bound) {
        // Undoes the start above: without a port no camera request can come in.
        parts_.camera.stop_processor();
        const auto failure =
            fail("Failed to bind to port {}: {} (is another instance running?)", port, bound.error().text);
        log_info("[OVERLAY SERVER] Failed to start: {}", failure.value().text);
        // Port and bind_lan are kept with the error, because listen_if_port_is_free tries again
        // with just these.
        status_.set({false, port, bind_lan, failure.value().text});
        return failure;
    }
    status_.set({true, *bound, bind_lan});
    log_info("[OVERLAY SERVER] Listening on http://{}:{} (bind_lan={})", address, *bound, bind_lan);
    log_info("[OVERLAY SERVER] WebSocket telemetry at ws://localhost:{}/ws", *bound);
    log_addresses(*bound, bind_lan);
    return {};
}

// ---- from the loop ----------------------------------------------------------------------------------------

void StreamServer::send_frame(names::GameKind game, std::shared_ptr<const telemetry::TelemetryData> frame) {
    // Without listeners nothing is posted and no JSON is built. The job shares ownership of the
    // frame, which therefore lives until the server's thread has written it out.
    if (has_listeners())
        http_.post([this, game, frame = std::move(frame)] { stream_.send_frame(game, *frame); });
}

void StreamServer::send_feeds(std::string json) {
    if (has_listeners()) http_.post([this, json = std::move(json)] { stream_.send_feeds(json); });
}

void StreamServer::tell_safety_car_stopped() {
    // The announcement may wait, so it goes to the lane of the stewards' calls and the loop goes
    // on at once.
    run(Lane::room, "vsc-end", [this] { parts_.race_control.announce_vsc_end(); });
}

// ---- a request --------------------------------------------------------------------------------------------

void StreamServer::serve(const Request& request, const Reply& reply) {
    // Answered before the lookup, since no row takes OPTIONS and a preflight would end as 404 or
    // 405.
    if (request.method == "OPTIONS") return reply({});
    const auto found = find_route(request);
    if (!found) return reply(found.error());
    const Route& route = **found;
    // This only prepares the work; nothing has been done yet when the caller is checked below. A
    // request that cannot be made into work gets its error here, before any PIN is asked for.
    auto work = route.handler(request);
    if (!work) return reply(work.error());
    if (const auto refusal = refuse_caller(route.caller, request)) return reply(*refusal);
    // The route may be held by reference because its table is constant. The request is not
    // captured, so the work must already contain what it needs of it.
    run(route.lane, route.path, [this, &route, work = std::move(*work), reply] {
        // Stays 500 if the work ends without a response, so that the client still gets an answer.
        Response response{.status = 500};
        contain(route.path, [&] { response = work(state_); });
        reply(std::move(response));
    });
}

std::optional<Response> StreamServer::refuse_caller(Caller caller, const Request& request) {
    // this_machine_or_pin lets a local caller through without a PIN. steward_with_pin asks for it
    // even on this machine.
    if (caller == Caller::anyone || (caller == Caller::this_machine_or_pin && request.peer.is_this_machine))
        return std::nullopt;
    return pin_guard_.check_race_control_pin(request);
}

void StreamServer::run(Lane lane, std::string_view name, std::function<void()> job) {
    switch (lane) {
        // Runs in place, before run returns. The other lanes hand the job to a pool of their own,
        // so a wait there does not hold up the caller; the camera's has a size of 1, which keeps
        // its requests in order.
        case Lane::server: return job();
        case Lane::room: room_calls_.run(name, std::move(job)); return;
        case Lane::room_poll: room_polls_.run(name, std::move(job)); return;
        case Lane::camera: camera_requests_.run(name, std::move(job)); return;
    }
}

}
