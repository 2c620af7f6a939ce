#pragma once
#include "driving/driving_state.h"

namespace driving {

// The coaching work of one tick while the driver drives: which session, lap and sector it is, what is written
// down of it, and what the analyses find to say. The loop calls all of this from its one thread.
class DrivingStep {
public:
    explicit DrivingStep(const StepParts& parts) : state_(parts) {}

    void run(const telemetry::FrameTick& frame);
    // In place of it while the game's data stands still.
    void pass_over(const telemetry::FrameTick& frame) { state_.sector_clock.remember_times(*frame.frame); }
    // Five times a second
    void judge_mind(const telemetry::FrameTick& frame) { state_.focus.judge(frame, state_.parts.records); }

    // For the loop's session hooks; false: something was busy, ask again on the next tick.
    [[nodiscard]] bool finish_session();  // writes what is still to be written
    [[nodiscard]] bool begin_session();   // of the game: the analyses start anew
    [[nodiscard]] bool disconnect();      // ... and nothing is recorded any more
    // Every tick, with or without a game
    void keep_rows();
    void flush_samples() { state_.samples.flush(); }

private:
    DrivingState state_;
};

}
