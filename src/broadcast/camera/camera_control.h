#pragma once
#include "base/channel.h"
#include "base/guarded.h"
#include "broadcast/camera/replay_tracker.h"
#include "broadcast/camera/requests.h"

#include <functional>
#include <thread>

namespace telemetry {
struct GameConnection;
}

namespace broadcast {

struct CameraCommand {
    std::string_view feature;  // as a game without it names it
    std::function<telemetry::SpectatorControls::Done(telemetry::SpectatorControls&)> run;
};

// The director's wishes, on their way to the game: one worker carries them out in order. A request waits
// while 32 others are queued.
class CameraControl {
public:
    CameraControl(telemetry::GameConnection& game, const Clock& clock, Guarded<ReplayTracker>& replays)
        : replays(replays), game_(game), clock_(clock) {}
    ~CameraControl() { stop_processor(); }
    CameraControl(const CameraControl&) = delete;
    CameraControl& operator=(const CameraControl&) = delete;

    // One caller at a time. The worker ends after what is queued.
    void start_processor(bool is_restart);
    void stop_processor();

    [[nodiscard]] CameraApiResponse focus(const SetFocusRequest& request) const;
    [[nodiscard]] CameraApiResponse set_camera(const SetCameraRequest& request) const;
    [[nodiscard]] CameraApiResponse set_hud_page(const HudPageRequest& request) const;
    [[nodiscard]] CameraApiResponse replay(const ReplayRequest& request);

    // Two pages that direct would cut against each other: one does, and says so every other second.
    [[nodiscard]] DirectorResponse director() const;
    [[nodiscard]] DirectorResponse direct(const DirectorRequest& request);

    Guarded<ReplayTracker>& replays;

private:
    using Queue = std::optional<Sender<CameraCommand>>;

    [[nodiscard]] CameraApiResponse send(CameraCommand command, std::string_view logged,
                                         std::string answer) const;
    void camera_command_processor(Receiver<CameraCommand>& commands, std::string_view remark);
    void carry_out(const CameraCommand& command);

    telemetry::GameConnection& game_;
    const Clock& clock_;
    std::string director_;  // a page; both belong to the server's thread
    Instant heard_director_at_;
    Snapshot<Queue> queue_;
    std::jthread processor_;
};

}
