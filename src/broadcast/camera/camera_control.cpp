#include "broadcast/camera/camera_control.h"

#include "base/log.h"
#include "base/threads.h"
#include "broadcast/log_text.h"
#include "telemetry/game_connection.h"

#include <cmath>

namespace broadcast {
namespace {

using telemetry::SpectatorControls;

constexpr std::size_t most_queued = 32;
constexpr std::string_view camera_control = "Camera control";
constexpr const char *not_available = "Camera control not available",
                     *already_playing = "replay_already_playing";

CameraApiResponse camera_api_error(std::string text) { return {.message = std::move(text)}; }

bool is_valid(const ReplayRequest& request) {
    return std::isfinite(request.start_session_time) && request.start_session_time >= 0
           && request.duration_ms >= 1 && request.duration_ms <= 60'000;
}

// The game drops such a request without an answer.
std::optional<CameraApiResponse> refuse_replay(const ReplayRequest& request,
                                               const telemetry::SpectatorState& game) {
    const float start = request.start_session_time;
    if (game.is_replay_playing) {
        log_info(
            "[OVERLAY SERVER] Rejecting replay request: another replay is already playing (start={:.0f}ms, "
            "duration={:.0f}ms)",
            start, request.duration_ms);
        return CameraApiResponse{false, "Wait for the current replay to end before starting another",
                                 already_playing};
    }
    if (!game.replay_window) return std::nullopt;
    const auto [lower, upper] = *game.replay_window;
    if (!(start < lower || start > upper)) return std::nullopt;
    log_info(
        "[OVERLAY SERVER] Rejecting replay request out of buffer: start={:.0f}ms outside [{:.0f}, {:.0f}]ms",
        start, lower, upper);
    return CameraApiResponse{
        false,
        fmt::format("Replay rejected: start_session_time {:.0f}ms outside buffer [{:.0f}, {:.0f}]ms", start,
                    lower, upper),
        "replay_out_of_buffer", game.replay_window};
}

// None: the game has yet to start the one before.
std::optional<std::uint64_t> note_replay(ReplayTracker& replays, const ReplayRequest& request, Instant now) {
    if (replays.pending_replay_is_fresh(now)) return std::nullopt;
    return replays.record_pending_replay({.requested_at = now,
                                          .start_ms = request.start_session_time,
                                          .end_ms = request.start_session_time + request.duration_ms,
                                          .event_time_ms = request.event_time_ms,
                                          .car_index = request.initial_car_index});
}

}

// ---- requests ---------------------------------------------------------------------------------------------

CameraApiResponse CameraControl::focus(const SetFocusRequest& request) const {
    const auto run = [request](SpectatorControls& game) {
        return request.camera_set && request.camera
                   ? game.focus_car_with_camera(request.car_index, *request.camera_set, *request.camera)
                   : game.set_camera_focus(request.car_index);
    };
    return send({camera_control, run},
                fmt::format("Camera focus command sent: car_index={}", request.car_index),
                fmt::format("Focused on car {}", request.car_index));
}

CameraApiResponse CameraControl::set_camera(const SetCameraRequest& request) const {
    const auto run = [request](SpectatorControls& game) {
        return game.set_camera(request.camera_set, request.camera);
    };
    const std::string camera = request.camera_set + "/" + request.camera;
    return send({camera_control, run}, "Camera change command sent: " + for_log(camera),
                "Changed to camera " + camera);
}

CameraApiResponse CameraControl::set_hud_page(const HudPageRequest& request) const {
    const auto run = [request](SpectatorControls& game) { return game.set_hud_page(request.hud_page); };
    return send({"HUD page control", run}, "HUD page command sent: " + for_log(request.hud_page),
                "Changed HUD page to " + request.hud_page);
}

CameraApiResponse CameraControl::replay(const ReplayRequest& request) {
    if (!is_valid(request)) return camera_api_error("Invalid replay time or duration");
    if (!*queue_.get()) return camera_api_error(not_available);
    if (const auto state = game_.spectator_state.get(); *state)
        if (const auto refusal = refuse_replay(request, **state)) return *refusal;
    const float start = request.start_session_time, duration = request.duration_ms;
    const auto number = note_replay(*replays.lock(), request, clock_.now());
    if (!number) {
        log_info(
            "[OVERLAY SERVER] Rejecting replay request: a replay was requested moments ago and ACC has not "
            "confirmed it yet (start={:.0f}ms)",
            start);
        return {false, "A replay was just requested, wait for it to start", already_playing};
    }
    // The reader logs these names, and no camera of a game has one that this would change.
    const telemetry::InstantReplay replay{start, duration, request.initial_car_index,
                                          for_log(request.initial_camera_set),
                                          for_log(request.initial_camera)};
    const auto run = [replay](SpectatorControls& game) { return game.request_instant_replay(replay); };
    CameraApiResponse answer =
        send({"Instant replay", run},
             fmt::format("Replay request sent: start={}ms, duration={}ms", start, duration),
             fmt::format("Replay requested: {}ms for {}ms", start, duration));
    if (!answer.success) replays.lock()->cancel_pending_replay(*number);
    return answer;
}

DirectorResponse CameraControl::director() const {
    constexpr std::chrono::seconds longest_silence{10};  // then its page is closed
    return {clock_.now() - heard_director_at_ < longest_silence ? director_ : ""};
}

DirectorResponse CameraControl::direct(const DirectorRequest& request) {
    const std::string page = director().page;
    if (!request.takes_over && !page.empty() && page != request.page) return {page};
    director_ = request.page;
    heard_director_at_ = clock_.now();
    return {director_};
}

CameraApiResponse CameraControl::send(CameraCommand command, std::string_view logged,
                                      std::string answer) const {
    const auto queue = queue_.get();
    if (!*queue) return camera_api_error(not_available);
    if (!(*queue)->send(std::move(command))) return camera_api_error("Failed to send command");
    log_info("[OVERLAY SERVER] {}", logged);
    return {true, std::move(answer)};
}

// ---- the worker -------------------------------------------------------------------------------------------

void CameraControl::start_processor(bool is_restart) {
    stop_processor();
    auto [sender, receiver] = make_channel<CameraCommand>(most_queued);
    queue_.set(Queue(std::move(sender)));
    processor_ = start_thread(
        "camera-control",
        [this, is_restart, commands = std::make_shared<Receiver<CameraCommand>>(std::move(receiver))](
            const std::stop_token&) { camera_command_processor(*commands, is_restart ? " (restart)" : ""); });
}

void CameraControl::stop_processor() {
    queue_.set(Queue());
    processor_ = {};
}

void CameraControl::camera_command_processor(Receiver<CameraCommand>& commands, std::string_view remark) {
    log_info("[CAMERA CONTROL] Command processor started{}", remark);
    while (const auto command = commands.receive()) contain("camera command", [&] { carry_out(*command); });
    log_info("[CAMERA CONTROL] Command processor stopped{}", remark);
}

void CameraControl::carry_out(const CameraCommand& command) {
    using telemetry::TelemetryError;
    const auto slot = game_.reader.lock();
    if (!*slot) return log_info("[CAMERA CONTROL] No telemetry reader connected");
    SpectatorControls* controls = (*slot)->reader->spectator();
    const SpectatorControls::Done done =
        controls
            ? command.run(*controls)
            : tl::unexpected(TelemetryError{TelemetryError::Kind::FeatureNotSupported,
                                            fmt::format("{} not supported for this game", command.feature)});
    if (!done) log_info("[CAMERA CONTROL] Command failed: {}", done.error().text());
}

}
