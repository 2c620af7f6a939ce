/*
 * Lets a spectator read and steer the game's view through the link's current client. The state is
 * put together anew at each call from what the client has heard; commands go through tell, which
 * finds the client, runs the command on it and turns a failure into a TelemetryError. The client
 * is fetched from the link each time and never stored, because the link may replace it when it
 * reconnects.
 */
#include "telemetry/acc/camera.h"

#include "telemetry/acc/broadcasting/log_target.h"
#include "telemetry/acc/log_target.h"

#include <cmath>

namespace telemetry::acc {
namespace {

using broadcasting::Client;
using Kind = TelemetryError::Kind;

auto failed(Kind kind, std::string text) { return tl::unexpected(TelemetryError{kind, std::move(text)}); }

}

// Fills in as much as is known: nothing without a client, cameras and HUD pages once the track
// data is there, and the rest once a session update has been heard.
SpectatorState Camera::spectator_state() const {
    const Client* client = link_.client();
    if (!client) return {};
    SpectatorState state{.camera_control_available = client->takes_commands()};
    if (const auto& track = client->track()) {
        for (const auto& set : track->camera_sets) state.camera_sets.push_back({set.name, set.cameras});
        state.hud_pages = track->hud_pages;
    }
    const auto& session = client->heard().session;
    if (!session) return state;
    // A negative index means no car; cast to 16 bits, -1 would pass for car 65535.
    if (session->focused_car_index >= 0)
        state.focused_car_index = static_cast<std::uint16_t>(session->focused_car_index);
    state.active_camera_set = session->active_camera_set;
    state.active_camera = session->active_camera;
    state.current_hud_page = session->current_hud_page;
    state.is_replay_playing = session->is_replay_playing;
    if (session->is_replay_playing && session->replay_session_time >= 0 && session->replay_remaining_time > 0)
        state.replay_times = {session->replay_session_time, session->replay_remaining_time};
    // The window reaches from the earliest known start up to the session's current time, so it
    // grows as the session runs.
    if (const auto lower = client->heard().replay_starts_at)
        state.replay_window = ReplayWindow{*lower, session->session_time};
    return state;
}

template <class Command>
SpectatorControls::Done Camera::tell(std::string_view failure, Command command) {
    // Only a missing client is refused here. Whether the client is registered is left to the
    // command itself, whose error text ends up behind the failure text.
    Client* client = link_.client();
    if (!client) return failed(Kind::FeatureNotSupported, "Broadcasting client not connected");
    if (const Result<> done = command(*client); !done)
        return failed(Kind::ConnectionFailed, fmt::format("{}: {}", failure, done.error().text));
    return {};
}

SpectatorControls::Done Camera::set_camera_focus(std::uint16_t car_index) {
    const auto refuse = [&](std::string_view reason) {
        target.info("[CAMERA] set_camera_focus(car_index={}) failed: {}", car_index, reason);
    };
    // Tested ahead of tell so that the refusal is logged and an unregistered link gets a message
    // of its own. The kinds differ too: FeatureNotSupported without a client, ConnectionFailed
    // without a registration.
    if (!link_.client()) {
        refuse("No broadcasting client");
        return failed(Kind::FeatureNotSupported, "Broadcasting client not initialized");
    }
    if (!link_.is_up()) {
        refuse("Broadcasting client exists but not connected (connection_id < 0)");
        return failed(Kind::ConnectionFailed,
                      "Broadcasting API not registered - ensure ACC is in an active session");
    }
    target.info("[CAMERA] Setting focus to car_index={}", car_index);
    return tell("Failed to set camera focus", [&](Client& client) {
        // The empty texts ask for no change of camera, only of car.
        Result<> done = client.change_focus(car_index, "", "");
        if (!done) target.info("[CAMERA] set_focus failed: {}", done.error().text);
        return done;
    });
}

SpectatorControls::Done Camera::focus_car_with_camera(std::uint16_t car_index, const std::string& set,
                                                      const std::string& camera) {
    return tell("Failed to set camera",
                [&](Client& client) { return client.change_focus(car_index, set, camera); });
}

SpectatorControls::Done Camera::set_camera(const std::string& set, const std::string& camera) {
    return tell("Failed to set camera", [&](Client& client) { return client.change_focus({}, set, camera); });
}

SpectatorControls::Done Camera::set_hud_page(const std::string& page) {
    return tell("Failed to change HUD page", [&](Client& client) { return client.request_hud_page(page); });
}

SpectatorControls::Done Camera::request_instant_replay(const InstantReplay& replay) {
    const bool has_camera = !replay.initial_camera_set.empty() && !replay.initial_camera.empty();
    std::optional<broadcasting::Focus> focus;
    // Stays empty when there is neither a car nor a complete camera, as with car -1 and only a set
    // given. The next condition is part of this one, so focus holds a value whenever its car is
    // set there.
    if (replay.initial_car_index >= 0 || has_camera)
        focus = {.camera_set = replay.initial_camera_set, .camera = replay.initial_camera};
    if (replay.initial_car_index >= 0) focus->car = static_cast<std::uint16_t>(replay.initial_car_index);
    // The return type is spelled out because the body returns both an error, from within TRY, and
    // an empty success. TRY leaves before the log line, which therefore appears only for a request
    // that succeeded.
    return tell("Failed to request instant replay", [&](Client& client) -> Result<> {
        TRY(client.request_instant_replay(replay.start_session_time_ms, replay.duration_ms, focus));
        broadcasting::target.info(
            "ACC Broadcasting: Requested instant replay - start={}ms, duration={}ms (deferred "
            "camera: car={}, set='{}', cam='{}')",
            replay.start_session_time_ms, replay.duration_ms, replay.initial_car_index,
            replay.initial_camera_set, replay.initial_camera);
        return {};
    });
}

}
