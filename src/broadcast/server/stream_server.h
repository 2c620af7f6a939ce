#pragma once
#include "base/guarded.h"
#include "base/threads.h"
#include "broadcast/server/http_server.h"
#include "broadcast/server/pages.h"
#include "broadcast/server/request_guards.h"
#include "broadcast/server/routes.h"
#include "broadcast/server/stream.h"
#include "names/edition.h"

namespace broadcast {

// How the last start ended, which need not be what the settings say by now.
struct OverlayServerStatus {
    bool running = false;
    std::uint16_t port = 0;
    bool bind_lan = false;
    std::optional<std::string> error = {};
};
constexpr auto description(Of<OverlayServerStatus>) {
    using R = OverlayServerStatus;
    return record("OverlayServerStatus", field<&R::running>(), field<&R::port>(), field<&R::bind_lan>(),
                  field<&R::error>());
}

struct StreamServerParts {
    names::Edition edition;
    const Clock& clock;
    settings::SettingsStore& settings;
    Pages& pages;
    RaceControl& race_control;
    CameraControl& camera;
    commentary::Endpoints& commentary;
};

// The web server of the broadcast edition, for stream software, the director and the stewards.
class StreamServer {
public:
    explicit StreamServer(StreamServerParts parts);
    ~StreamServer();

    // As the settings say. Both wait for the bind.
    void start_overlay_server();
    // The stream goes on meanwhile, for every client that the new settings would let in.
    Result<> restart_overlay_server();
    // Another program that had its port may have ended.
    void listen_if_port_is_free();
    [[nodiscard]] OverlayServerStatus status() const { return *status_.get(); }

    // For the loop: none of these waits.
    [[nodiscard]] bool has_listeners() const { return stream_.has_listeners(); }
    void send_frame(names::GameKind game, std::shared_ptr<const telemetry::TelemetryData> frame);
    void send_feeds(std::string json);
    void tell_safety_car_stopped();

private:
    Result<> listen(std::uint16_t port, bool bind_lan, bool is_restart);
    void stop();
    void serve(const Request& request, const Reply& reply);
    [[nodiscard]] std::optional<Response> refuse_caller(Caller caller, const Request& request);
    void run(Lane lane, std::string_view name, std::function<void()> job);

    StreamServerParts parts_;
    HttpServer http_;  // ends last: the others hold its sockets
    Stream stream_;
    PinGuard pin_guard_;
    const OverlayServerState state_;
    std::mutex restarting_;
    Snapshot<OverlayServerStatus> status_;
    BlockingPool room_calls_{16}, room_polls_{48}, camera_requests_{1};
    std::shared_ptr<void> units_watch_;
};

}
