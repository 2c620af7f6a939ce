#pragma once
#include "base/page_event.h"
#include "loop/caution.h"
#include "loop/coach/coach.h"
#include "loop/connector.h"
#include "loop/frozen_data.h"
#include "loop/liveness.h"
#include "loop/overlay_layout.h"
#include "loop/race_finish.h"
#include "loop/reconnection.h"
#include "loop/silence.h"
#include "loop/steps.h"
#include "settings/settings.h"
#include "telemetry/frame_tick.h"
#include "telemetry/game_connection.h"
#include "telemetry/loop_stage.h"
#include "telemetry/packet_monitor.h"
#include "telemetry/story/drive_story.h"

#include <cstdint>
#include <memory>
#include <optional>

namespace loop {

// What the loop works with. The references live longer than it does.
struct LoopParts {
    const Clock& clock;
    Profiler& profiler;
    telemetry::GameConnection& connection;
    Guarded<telemetry::PacketMonitor>& packet_monitor;
    std::function<std::shared_ptr<const settings::Config>()> settings;
    std::function<void(std::function<void(settings::Config&)>)> change_settings;  // on a thread of its own
    Emit emit;
    Connector connector;
    Silence silence;  // of a connected game
    Coach coach;
    Steps steps;
    OverlayWindows windows;
    std::atomic<std::uint64_t>* heartbeat = nullptr;
    std::atomic<bool>* hot_lap_active = nullptr;
};

// The heartbeat of the program. Thirty times a second it reads one frame of the simulator and hands it to
// everything that works on frames, in a fixed order. It never waits for a lock: what could not be done in
// this tick stays pending and is done in the next. The one exception is an attempt to connect, while there is
// no game anyway.
class TelemetryLoop {
public:
    explicit TelemetryLoop(LoopParts parts);
    void tick();

private:
    enum class Next : std::uint8_t { go_on, end_tick };

    void begin_tick();
    void follow_performance_mode();

    void on_frame(telemetry::TelemetryData frame, telemetry::ActiveReader& reader);
    void clear_pause_menu(bool is_open);
    void greet_connection();
    [[nodiscard]] telemetry::FrameTick make_tick(telemetry::TelemetryData frame,
                                                 const telemetry::DriveEvents& events,
                                                 telemetry::ActiveReader& reader);
    void publish_frame(const telemetry::FrameTick& tick, telemetry::ActiveReader& reader);
    void watch_packet_rate(telemetry::FrameTick& tick);
    void choose_layout(const telemetry::FrameTick& tick);

    void follow_session(const telemetry::FrameTick& tick);
    void break_session(SessionBreak why);
    void reset_session_while_pending();
    void publish_phase(const telemetry::FrameTick& tick);

    Next keep_connection();
    void settle();  // a game has just been connected
    void clean_up_after_disconnect();
    Next reconnect(const Reconnection::Attempt& attempt, names::GameKind game);
    void on_no_frame(std::optional<telemetry::ActiveReader>& slot);
    void end_session(std::optional<telemetry::ActiveReader>& slot);

    void mark(telemetry::LoopStage stage) { telemetry::mark(parts_.profiler, stage); }
    void run(telemetry::LoopStage stage, StepRunner::Which step, const telemetry::FrameTick& tick);
    template <class Work>
    void with_coach(Work work) {
        contain(
            "coach", [&] { work(parts_.coach); }, &known_failures_);
    }
    void tell_connected(bool connected, std::optional<bool> broadcasting = {});
    void note_busy_reader();
    void beat();

    LoopParts parts_;
    StepRunner steps_;
    std::shared_ptr<const settings::Config> settings_;  // of this tick
    std::optional<settings::PerformanceMode> performance_mode_;
    telemetry::FrameDivisors divisors_;
    std::uint32_t tick_ = 0, no_frame_ticks_ = 0;
    std::uint64_t busy_reader_ticks_ = 0;
    Instant now_, session_started_;
    std::optional<names::GameKind> game_;  // that is connected
    bool had_frame_ = false;               // since it was
    bool pause_menu_is_open_ = false;
    telemetry::LapPhase phase_ = telemetry::LapPhase::PreSession;
    std::optional<SessionBreak> reset_pending_;
    StepRunner::Done have_reset_, have_finished_;
    std::string track_;  // of the last frame, with its layout: the length is looked up only when they change
    std::optional<std::string> layout_name_;
    float lap_length_ = 0;

    Reconnection reconnection_;
    FrozenData frozen_data_;
    Liveness liveness_;
    Caution caution_;
    telemetry::DriveStory story_;
    RaceFinish race_finish_;
    OverlayLayout layout_;
    KnownFailures known_failures_;
};

}
