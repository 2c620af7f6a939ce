#pragma once
#include "coaching/queue/line_task.h"
#include "coaching/queue/segment_loop/presynthesis.h"
#include "loop/coach/greeting.h"
#include "loop/coach/mental_lines.h"
#include "loop/coach/voice_watchdog.h"
#include "loop/liveness.h"
#include "loop/race_finish.h"
#include "telemetry/frame_tick.h"
#include "telemetry/step.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class Profiler;

namespace driving {
struct CoachingState;
}

namespace loop {

// What the loop needs to speak. The references live longer than it does.
struct CoachParts {
    Profiler& profiler;
    Guarded<coaching::MessageQueue>& queue;
    const Texts& texts;
    coaching::CoachingLog& log;
    const driving::CoachingState& coaching_state;     // who drives, what they train, and how they feel
    std::function<void(coaching::SpokenLine)> speak;  // starts the line's own task
    std::function<void(coaching::PresynthesisLine)> prepare_speech;  // of a line that waits; may be absent
    std::function<void()> stop_playback;
    std::function<bool()> can_speak;                                   // the voice is loaded; absent: always
    std::function<void(std::vector<coaching::InCarRow>)> reopen_rows;  // setup changes that nobody heard of
    std::function<void()> warn_no_features;  // coaching is on, but everything in it is off
};

// The loop's dealings with the coaching queue. Somebody else may hold the queue in this tick: then what was
// to be done with it waits, in its order, for the next.
class Coach {
public:
    explicit Coach(CoachParts parts) : parts_(std::move(parts)) {}

    // Every tick, with or without a game: chooses the next line and hands it to the voice.
    void serve(const settings::Config& config, telemetry::LapPhase phase, double session_seconds,
               Instant now);
    void apply(const settings::CoachingConfig& config);
    void see(const telemetry::FrameTick& tick);

    void react(Liveness::Change change, bool race_finish_announced);
    void follow(const telemetry::FrameTick& tick, const RaceFinish& race);
    void close(bool result_pending);
    void reopen();
    void announce(const RaceFinish::Result& result);
    void reset(telemetry::SessionBreak why);
    void introduce_anew() { greeting_.begin_anew(now_); }

private:
    using Queue = coaching::MessageQueue;
    void with_queue(std::function<void(Queue&)> work);
    void run_pending(Queue& queue);
    void offer_mental_line(Queue& queue, const settings::CoachingConfig& config);
    void hand_line_to_voice(Queue& queue, const std::string& voice, Instant now);
    void stop_if_asked(Queue& queue);
    void prepare_speech(Queue& queue, const std::string& voice);
    void watch_voice(Queue& queue, telemetry::LapPhase phase, Instant now);
    [[nodiscard]] bool can_be_heard(const telemetry::FrameTick& tick) const;
    void open_session(const Greeting::Moment& moment);
    void say_training_plan(const telemetry::FrameTick& tick);
    void say_parting_words();
    void say_in_lap(const telemetry::FrameTick& tick, const RaceFinish& race);
    void react_to_phase(const telemetry::FrameTick& tick, const telemetry::PhaseChange& phase,
                        const RaceFinish& race);
    void log_phase(const telemetry::FrameTick& tick, const telemetry::PhaseChange& phase);

    CoachParts parts_;
    std::vector<std::function<void(Queue&)>> pending_;
    double now_ = 0;  // of the queue's clock
    Greeting greeting_;
    bool is_to_go_out_ = false;  // his out lap begins with the car standing
    bool plan_is_due_ = false;   // once the car is out of the pits
    std::string told_plan_;      // ... and not again on every way out
    MentalLines mental_lines_;
    VoiceWatchdog watchdog_;
};

}
